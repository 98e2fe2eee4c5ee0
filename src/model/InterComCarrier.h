#pragma once

/// What the sender of AM_Message_InterCom also is: it lends the message's texts while it is being delivered.
class AM_InterComCarrier {
public:
    virtual ~AM_InterComCarrier() = default;
    virtual const char* getSubject() = 0;
    virtual const char* getBody() = 0;
};
