# Drags a file out when pressed, and prints the files that are dropped on it.
package require tkdnd
wm geometry . 200x200+800+50
wm overrideredirect . 1
label .target -text target
pack .target -fill both -expand 1
tkdnd::drop_target register .target DND_Files
bind .target <<Drop:DND_Files>> {puts "dropped [lindex %D 0]"; flush stdout; return copy}
tkdnd::drag_source register .target DND_Files
bind .target <<DragInitCmd>> {list copy DND_Files [list [lindex $argv 0]]}
update
puts ready
flush stdout
