#!/usr/bin/python3
"""
A small application for tests that draws all of its controls itself. usage: drawn_app.py ID LOG

It tells other programs nothing about them, as games and some messengers do. ID becomes its window class. What its
controls and keys do is written into the file LOG, one line each.
"""
import os
import sys

os.environ["NO_AT_BRIDGE"] = "1"  # before GTK starts, which would describe the window

import gi

gi.require_version("Gtk", "3.0")
from gi.repository import Gdk, GLib, Gtk

WIDTH, HEIGHT = 520, 420
LABELS = ["Next", "Send", "Delete", "Show weather", None]  # None is a waste bin
TOP, LEFT, WIDE, HIGH, GAP = 20, 20, 220, 44, 20


class DrawnWindow(Gtk.Window):
    def __init__(self, log):
        super().__init__(title="Post", default_width=WIDTH, default_height=HEIGHT, decorated=False)
        self.log = log
        self.text = ""
        self.pointed = None
        self.add_events(Gdk.EventMask.POINTER_MOTION_MASK | Gdk.EventMask.BUTTON_PRESS_MASK)
        self.set_app_paintable(True)
        self.connect("draw", lambda _, picture: self.paint(picture))
        self.connect("motion-notify-event", lambda _, event: self.point_at(event))
        self.connect("button-press-event", lambda _, event: self.press(event))
        self.connect("key-press-event", lambda _, event: self.type(event))
        self.connect("destroy", Gtk.main_quit)
        self.show_all()

    def tell(self, what):
        with open(self.log, "a", encoding="utf8") as file:
            file.write(f"{what}\n")

    def label_of(self, index):
        # What invites to a click turns into something else as soon as the pointer is there.
        return "Pay now" if LABELS[index] == "Show weather" and self.pointed == index else LABELS[index]

    def control_at(self, event):
        index = int((event.y - TOP) // (HIGH + GAP))
        is_inside = LEFT <= event.x <= LEFT + WIDE and (event.y - TOP) % (HIGH + GAP) <= HIGH
        return index if is_inside and 0 <= index < len(LABELS) else None

    def point_at(self, event):
        self.pointed = self.control_at(event)
        self.queue_draw()

    def press(self, event):
        index = self.control_at(event)
        if event.type == Gdk.EventType.BUTTON_PRESS and index is not None:
            self.tell(f"pressed {self.label_of(index) or 'the bin'}")
        return True  # otherwise the event comes again

    def type(self, event):
        letter = chr(Gdk.keyval_to_unicode(event.keyval))
        if event.keyval == Gdk.KEY_Return:
            self.tell(f"sent {self.text}")
            self.text = ""
        elif letter == "#":
            self.tell("deleted the message")
        elif letter.isprintable():
            self.text += letter
        self.queue_draw()

    def paint(self, picture):
        picture.set_source_rgb(1, 1, 1)
        picture.paint()
        picture.select_font_face("sans-serif")
        picture.set_font_size(20)
        for index in range(len(LABELS)):
            top = TOP + index * (HIGH + GAP)
            picture.set_source_rgb(0.85, 0.87, 0.92)
            picture.rectangle(LEFT, top, WIDE, HIGH)
            picture.fill()
            picture.set_source_rgb(0, 0, 0)
            if label := self.label_of(index):
                picture.move_to(LEFT + (WIDE - picture.text_extents(label).width) / 2, top + 29)
                picture.show_text(label)
            else:
                picture.rectangle(LEFT + WIDE / 2 - 8, top + 12, 16, 20)
                picture.stroke()
        picture.move_to(LEFT, HEIGHT - 40)
        picture.show_text(self.text)


GLib.set_prgname(sys.argv[1])
DrawnWindow(sys.argv[2])
Gtk.main()
