/*
 * Checks how a host passes messages between its objects and how tree nodes own and order each
 * other. Objects enter a host's table on construction or by setHost() and leave it when they are
 * destroyed, even in the middle of a delivery. Linking a node into a tree brings it to that tree's
 * host and hands over its ownership, so a child made with new is deleted with its parent unless it
 * is unlinked first.
 */
#include "model/Object.h"

#include <boost/test/unit_test.hpp>

#include <functional>
#include <memory>
#include <string>
#include <vector>

namespace {

struct Listener : AM_Object {
    explicit Listener(int flags) { typeFlags = flags; }
    void receiveMessage(AM_Object* sender, int message, int value, void* data) override {
        heard.push_back({message, value});
        // Runs after the message is noted and before the base class sees it, so a test can change
        // the host during delivery.
        if (action)
            action();
        // The base class sends the answers that the first test counts.
        AM_Object::receiveMessage(sender, message, value, data);
    }
    std::vector<std::pair<int, int>> heard;
    std::function<void()> action;
};

struct Node : AM_Tree {
    explicit Node(std::string name, std::string* grave = nullptr) : name(std::move(name)), grave(grave) {}
    // This body runs before the destructor of AM_Tree, so a node writes its own name ahead of
    // those it takes along.
    ~Node() override {
        if (grave)
            *grave += name;
    }
    const char* getName() const override { return name.c_str(); }
    std::string name;
    std::string* grave;
};

std::string children(const AM_Tree& parent) {
    std::string names;
    const AM_Tree* last = nullptr;
    for (const AM_Tree* child = parent.getFirstChild(); child; child = child->getNext()) {
        // The backward and parent links are checked at each step, so a move that mends only the
        // forward links fails even when the names come out in order.
        BOOST_TEST(child->getPrevious() == last);
        BOOST_TEST(child->getParent() == &parent);
        names += child->getName();
        last = child;
    }
    return names;
}

} // namespace

BOOST_AUTO_TEST_CASE(messages_reach_the_types_that_the_mask_names) {
    AM_ObjectHost host(100);
    Listener sender(2), both(6), other(4);
    AM_Object early(&host); // registered before it has a type
    for (Listener* listener : {&sender, &both, &other})
        listener->setHost(&host);

    // Mask 2 meets both (6) but not other (4), and mask 0 reaches either. The sender has type 2 as
    // well, yet does not hear itself.
    sender.sendMessage(2, 500, 1, nullptr);
    sender.sendMessage(0, 501, 2, nullptr);
    using Heard = std::vector<std::pair<int, int>>;
    BOOST_TEST((both.heard == Heard{{500, 1}, {501, 2}}));
    BOOST_TEST((other.heard == Heard{{501, 2}}));
    BOOST_TEST(sender.heard.empty());

    // Mask 4 meets 6 and 4, so two objects answer. An answer returns to the sender with message
    // and value swapped, although the sender's type 2 is not in the mask.
    sender.sendMessage(4, AM_Message_Answer, AM_Message_CountMe, nullptr);
    BOOST_TEST(
        (sender.heard == Heard{{AM_Message_CountMe, AM_Message_Answer}, {AM_Message_CountMe, AM_Message_Answer}}));
}

BOOST_AUTO_TEST_CASE(objects_may_go_while_a_message_travels) {
    AM_ObjectHost host(100);
    Listener sender(0), first(2), last(2);
    sender.setHost(&host);
    first.setHost(&host);
    auto victim = std::make_unique<Listener>(2);
    victim->setHost(&host);
    last.setHost(&host);
    // The victim was registered between first and last and goes while first is being served. The
    // delivery must get past the gap, and last must hear the message exactly once.
    first.action = [&] { victim.reset(); };
    sender.sendMessage(2, 500, 0, nullptr);
    BOOST_TEST(host.getCount() == 3);
    BOOST_TEST(last.heard.size() == 1u);
}

BOOST_AUTO_TEST_CASE(the_table_grows_before_its_last_place_is_taken) {
    // With 100 places, 99 objects leave the size alone and the 100th raises it to 110. The step
    // grows with the table: 10, 100, then 1000.
    const struct { int capacity, grown; } cases[] = {{100, 110}, {990, 1090}, {9990, 10990}};
    for (const auto& [capacity, grown] : cases) {
        std::vector<std::unique_ptr<AM_Object>> objects;
        AM_ObjectHost host(capacity);
        for (int i = 0; i < capacity - 1; ++i)
            objects.push_back(std::make_unique<AM_Object>(&host));
        BOOST_TEST(host.getCapacity() == capacity);
        objects.push_back(std::make_unique<AM_Object>(&host));
        BOOST_TEST(host.getCapacity() == grown);
        // The last object moves into the freed place, so an object's index can change. The removed
        // object is destroyed only below and must not be counted out twice.
        host.unregisterObject(objects[2].get());
        BOOST_TEST(host.getObject(2) == objects.back().get());
        objects.clear();
        BOOST_TEST(host.getCount() == 0);
    }
}

BOOST_AUTO_TEST_CASE(objects_outlive_their_host) {
    AM_Object object;
    {
        AM_ObjectHost host(10);
        object.setHost(&host);
    }
    // The host clears this pointer when it dies; otherwise the object would be left pointing to a
    // host that is gone.
    BOOST_TEST(object.getHost() == nullptr);
}

BOOST_AUTO_TEST_CASE(tree_nodes_move_and_keep_their_links) {
    AM_ObjectHost host(100);
    AM_Tree root(&host);
    std::vector<Node*> nodes;
    for (const char* name : {"W", "X", "Y", "Z"}) {
        nodes.push_back(new Node(name));
        root.addChild(nodes.back());
    }
    // The new node reaches the host through its parent: root, four children and this one make 6.
    nodes[1]->addChild(new Node("x"));
    BOOST_TEST(host.getCount() == 6);
    BOOST_TEST(root.findByName("x")->getParent() == nodes[1]);

    nodes[3]->moveToFirst();
    BOOST_TEST(children(root) == "ZWXY");
    nodes[3]->moveToLast();
    BOOST_TEST(children(root) == "WXYZ");
    nodes[0]->moveAfter(nodes[2]);
    BOOST_TEST(children(root) == "XYWZ");
    nodes[3]->moveBefore(nodes[1]);
    BOOST_TEST(children(root) == "ZXYW");
    nodes[3]->unlink();
    BOOST_TEST(children(root) == "XYW");
    BOOST_TEST(root.getNumChildren() == 3);
    // An unlinked node no longer belongs to root, so it has to be deleted here.
    delete nodes[3];

    {
        Node before("B"), after("A"); // that no host knows yet
        before.moveBefore(nodes[1]);
        after.moveAfter(nodes[1]);
        BOOST_TEST(host.getCount() == 7);
        // Both nodes live on the stack and must leave the tree before the block ends: a node's
        // destructor deletes the siblings after it, and root would delete whatever is still
        // linked.
        before.unlink();
        after.unlink();
    }

    AM_ObjectHost second(100);
    // The order is X, Y, W with x below X, so four nodes move and root alone stays.
    nodes[1]->setHost(&second); // with all that follow
    BOOST_TEST(second.getCount() == 4);
    BOOST_TEST(host.getCount() == 1);
}

BOOST_AUTO_TEST_CASE(a_node_takes_its_children_and_following_siblings_along) {
    std::string grave;
    auto* first = new Node("A", &grave);
    auto* second = new Node("B", &grave);
    first->addSibling(second);
    first->addSibling(new Node("C", &grave));
    second->addChild(new Node("b", &grave));
    // Cut off from the list, A goes alone. Deleting B then takes its child b and, after that, C.
    first->unlink();
    delete first;
    BOOST_TEST(grave == "A");
    delete second;
    BOOST_TEST(grave == "ABbC");
}
