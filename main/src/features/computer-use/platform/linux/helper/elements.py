"""The elements of applications, through AT-SPI."""
import re
import urllib.parse

import gi

gi.require_version("Atspi", "2.0")
from gi.repository import Atspi, GLib

from names import GROUP, ROLES, UNKNOWN
from protocol import HelperError, command
from windows import POPUP, contains, front_pid, ordinary_windows, window_at_point
from x_server import settle

ANSWER_MS, START_MS = 1000, 5000  # how long an application may take to answer, also while it starts
MENUS = {"menu", "menu item", "check menu item", "radio menu item"}
LEAST_SIZE = 2

State = Atspi.StateType
Atspi.init()
Atspi.set_timeout(ANSWER_MS, START_MS)
stored = []  # the elements of the last listing with `store`


def _children(element):
    return filter(None, (element.get_child_at_index(index) for index in range(element.get_child_count())))


def _tops(pid):
    """The windows and dialogs of an application, the active one first."""
    desktop = Atspi.get_desktop(0)
    for app in _children(desktop):
        if app.get_process_id() == pid:
            app.clear_cache()
            return sorted(_children(app), key=lambda top: not top.get_state_set().contains(State.ACTIVE))
    return []


def _box_of(element):
    box = Atspi.Component.get_extents(element, Atspi.CoordType.SCREEN)
    return [box.x, box.y, box.width, box.height]


def _is_showing(element):
    return element.get_state_set().contains(State.SHOWING)


def _showing(element, menu=None):
    """The element and its visible descendants, each with the index of its menu in the menu bar."""
    try:
        if not _is_showing(element):
            return
        yield element, menu
        is_bar = element.get_role_name() == "menu bar"
        inner = list(enumerate(_children(element), 1))  # index 0 is reserved for the Apple menu
    except GLib.Error:
        return  # the element has gone in the meantime
    for place, child in inner:
        yield from _showing(child, place if is_bar else menu)


def _describe(element):
    role, states = element.get_role_name(), element.get_state_set()
    record = {
        "role": ROLES.get(role, UNKNOWN),
        "title": element.get_name() or "",
        "desc": element.get_description() or "",
    }
    if role == "password text":
        record["subrole"] = "AXSecureTextField"
    elif role == "text" and states.contains(State.MULTI_LINE):
        record["role"] = "AXTextArea"
    flags = {
        "opens_menu": role == "menu" or role == "menu item" and element.get_child_count() > 0,
        "disabled": not states.contains(State.SENSITIVE),
        "focused": states.contains(State.FOCUSED),
        "selected": states.contains(State.SELECTED) or states.contains(State.CHECKED),
    }
    return record | {name: True for name, is_set in flags.items() if is_set}


def _has_value(record):
    return record["role"] in ("AXTextField", "AXTextArea") and "subrole" not in record


def _text_of(element):
    return Atspi.Text.get_text(element, 0, Atspi.Text.get_character_count(element))


def _length(text):
    """In UTF-16 code units, like all lengths and positions in answers."""
    return len(text.encode("utf-16-le")) // 2


def _value_of(element, most):
    text = _text_of(element)
    value = {"value": text[:most], "value_len": _length(text)}
    if len(text) <= most:
        return value
    left, top, *_ = _box_of(element)
    first_seen = Atspi.Text.get_offset_at_point(element, left + 4, top + 4, Atspi.CoordType.SCREEN)
    start = max(0, min(first_seen, len(text) - most))
    return value | {"value": text[start:start + most], "value_start": _length(text[:start]), "truncated": True}


def _placeholder_of(element):
    hint = element.get_attributes().get("placeholder-text")
    return {"placeholder": hint} if hint else {}


@command("trusted")
def trusted():
    return {"ax": True, "screen": True}


@command("ax")
def elements(pid, max=300, max_value=6000, store=True):
    global stored
    if not ordinary_windows(pid):
        raise HelperError("no_window")
    found, records, cut = [], [], False
    for element, menu in (each for top in _tops(pid) for each in _showing(top)):
        try:
            record, box = _describe(element), _box_of(element)
            if min(box[2:]) < LEAST_SIZE or record["role"] in (GROUP, UNKNOWN) and not record["title"] + record["desc"]:
                continue
            if len(found) == max:
                cut = True
                break
            if _has_value(record):
                record |= _value_of(element, max_value) | _placeholder_of(element)
        except GLib.Error:
            continue  # the element has gone in the meantime
        records.append({"i": len(found), "box": box} | record | ({"menu_index": menu} if menu else {}))
        found.append(element)
    if store:
        stored = found
    return {"elements": records, "cut": cut}


@command("ax_at")
def element_at(x, y):
    window = window_at_point(x, y)
    if not window:
        return {"pid": 0, "chain": []}
    in_menu = window["layer"] == POPUP
    for top in _tops(window["pid"]):
        if path := _path_to(top, x, y, in_menu):
            return {"pid": window["pid"], "chain": [_describe(element) for element in path]}
    return {"pid": window["pid"], "chain": []}


def _path_to(element, x, y, in_menu):
    """
    The innermost element at the point and its parents, nearest first. An open menu lies outside of its parent element,
    and a page outside of its tab.
    """
    is_inside = contains(_box_of(element), x, y)
    if not _is_showing(element) or not (is_inside or in_menu or element.get_role_name() == "page tab"):
        return []
    for child in reversed(list(_children(element))):  # later ones lie above
        if path := _path_to(child, x, y, in_menu):
            return [*path, element]
    return [element] if is_inside and (not in_menu or element.get_role_name() in MENUS) else []


@command("focus")
def focus(pid=0):
    pid = pid or front_pid()
    answer = {"pid": pid, "default_buttons": []}
    for top in _tops(pid)[:1]:
        answer["window"] = top.get_name()
        # Many editors show the full path in the title, with an asterisk while there are unsaved changes.
        if document := re.match(r"\*?(/.+) - ", top.get_name()):
            answer["document"] = "file://" + urllib.parse.quote(document[1])
        for element, _ in _showing(top):
            states = element.get_state_set()
            if states.contains(State.IS_DEFAULT):
                answer["default_buttons"].append(element.get_name())
            if states.contains(State.FOCUSED):
                answer |= _describe_focused(element, pid)
                if top.get_role_name() == "file chooser" and answer["editable"]:
                    answer["file_name_field"] = True
    return answer


def _describe_focused(element, pid):
    record = _describe(element)
    return {
        "element_pid": pid,
        "role": record["role"],
        "title": record["title"],
        "editable": element.get_state_set().contains(State.EDITABLE),
        "secure": "subrole" in record,
        "value_len": _length(_text_of(element)) if _has_value(record) else 0,
    }


def _stored_element(index):
    try:
        if _is_showing(stored[index]):
            return stored[index]
    except (IndexError, GLib.Error):
        pass
    raise HelperError("stale_element")


@command("read_text")
def read_text(index, start, length):
    units = _text_of(_stored_element(index)).encode("utf-16-le")
    part = units[2 * start:2 * (start + length)].decode("utf-16-le", "replace")
    return {"text": part, "start": start, "value_len": len(units) // 2}


@command("press")
def press(index, pid):
    element = _stored_element(index)
    try:
        done = Atspi.Action.get_n_actions(element) > 0 and Atspi.Action.do_action(element, 0)
    except GLib.Error:
        done = True  # the press has opened a dialog, and the application does not answer until that is closed
    settle()
    return {"ok": bool(done)}
