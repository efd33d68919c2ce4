"""The names of keys and roles in requests and answers, with those of X and AT-SPI."""

MODIFIERS = {
    "ctrl": "Control_L",
    "cmd": "Control_L",
    "shift": "Shift_L",
    "alt": "Alt_L",
    "option": "Alt_L",
    "win": "Super_L",
}

KEYS = {
    "return": "Return",
    "escape": "Escape",
    "tab": "Tab",
    "space": "space",
    "backspace": "BackSpace",
    "delete": "Delete",
    "forwarddelete": "Delete",
    "insert": "Insert",
    "home": "Home",
    "end": "End",
    "pageup": "Prior",
    "pagedown": "Next",
    "up": "Up",
    "down": "Down",
    "left": "Left",
    "right": "Right",
} | {f"f{number}": f"F{number}" for number in range(1, 13)}

CHARACTERS = {"\n": "Return", "\r": "Return", "\t": "Tab"}

GROUP = "AXGroup"  # what only holds other elements. Left out unless it has a name
UNKNOWN = "AXUnknown"  # all roles that are not listed below. Left out unless it has a name

CONTAINERS = (
    "filler", "form", "grouping", "header", "footer", "landmark", "layered pane", "menu bar", "page tab list", "panel",
    "root pane", "scroll pane", "section", "separator", "split pane", "status bar", "statusbar", "tool bar", "viewport",
)

ROLES = dict.fromkeys(CONTAINERS, GROUP) | {
    "push button": "AXButton",
    "button": "AXButton",  # its name since 2024
    "toggle button": "AXButton",
    "switch": "AXButton",
    "push button menu": "AXMenuButton",
    "check box": "AXCheckBox",
    "radio button": "AXRadioButton",
    "combo box": "AXPopUpButton",
    "menu": "AXMenuItem",
    "menu item": "AXMenuItem",
    "check menu item": "AXMenuItem",
    "radio menu item": "AXMenuItem",
    "link": "AXLink",
    "page tab": "AXTab",
    "text": "AXTextField",
    "entry": "AXTextField",
    "password text": "AXTextField",
    "spin button": "AXTextField",
    "label": "AXStaticText",
    "static": "AXStaticText",
    "table": "AXTable",
    "tree table": "AXOutline",
    "tree": "AXOutline",
    "list": "AXList",
    "list box": "AXList",
    "list item": "AXRow",
    "table cell": "AXCell",
    "image": "AXImage",
    "icon": "AXImage",
    "slider": "AXSlider",
    "document web": "AXWebArea",
    "frame": "AXWindow",
    "dialog": "AXWindow",
    "alert": "AXWindow",
    "file chooser": "AXWindow",
}
