"""Running and installed applications."""
import base64
import glob
import os
import shlex
import subprocess

import gi
from gi.repository import GLib

from protocol import HelperError, command
from user_input import watch
from windows import all_windows, front_pid

ENTRY = "Desktop Entry"


def _app_of(window, windows, front):
    """An application's id is its window class, which desktop entries are named after. Those are its path, too."""
    pid, name = window["pid"], window["owner"]
    path = next((path for path in _entry_paths(name) if os.path.exists(path)), "")
    app = {"pid": pid, "bundle_id": name, "name": name, "path": path, "active": pid == front}
    # A dialog may belong to a process of its own. It names the window that it belongs to.
    owner = next((other["pid"] for other in windows if other["id"] == window["belongs_to"]), pid)
    return app if owner == pid else app | {"owner_pid": owner}


@command("apps")
def apps():
    front, windows = front_pid(), all_windows()
    return {"apps": list({window["pid"]: _app_of(window, windows, front) for window in windows}.values())}


@command("front")
def front():
    pid, windows = front_pid(), all_windows()
    return next((_app_of(window, windows, pid) for window in windows if window["pid"] == pid), {"pid": 0})


@command("previous_front")
def previous_front():
    latest, earlier = watch.fronts
    return {"pid": latest if latest != front_pid() else earlier}  # the change may not be noted yet


def _entry_paths(name):
    home = os.environ.get("XDG_DATA_HOME") or os.path.expanduser("~/.local/share")
    shared = os.environ.get("XDG_DATA_DIRS") or "/usr/local/share:/usr/share"
    return [f"{folder}/applications/{name}.desktop" for folder in [home, *shared.split(":")]]


def _desktop_entries():
    for pattern in _entry_paths("*"):
        for path in sorted(glob.glob(pattern)):
            entry = GLib.KeyFile()
            try:
                entry.load_from_file(path, GLib.KeyFileFlags.KEEP_TRANSLATIONS)
                yield path, entry, shlex.split(entry.get_string(ENTRY, "Exec"))
            except (GLib.Error, ValueError):
                continue  # an entry without a program


def _id_of(path):
    return os.path.basename(path).removesuffix(".desktop")


@command("installed")
def installed():
    return {"apps": [
        {
            "bundle_id": _id_of(path),
            "name": entry.get_locale_string(ENTRY, "Name", "C"),
            "alt_name": entry.get_locale_string(ENTRY, "Name", "ko"),
            "path": path,
        }
        for path, entry, _ in _desktop_entries()
    ]}


@command("launch")
def launch(bundle_id):
    for path, _, words in _desktop_entries():
        if _id_of(path).lower() == bundle_id.lower():
            return {"pid": _start([word for word in words if not word.startswith("%")])}
    raise HelperError("failed", f"{bundle_id} is not installed")


def _start(program):
    """The shell exits at once, so that the application is no child of this program and stays open when that ends."""
    script = '"$@" >/dev/null 2>&1 & echo $!'
    shell = subprocess.run(
        ["/bin/sh", "-c", script, "sh", *program],
        stdin=subprocess.DEVNULL,
        stdout=subprocess.PIPE,
        cwd=os.path.expanduser("~"),
        start_new_session=True,
        check=True,
    )
    return int(shell.stdout)


@command("icon")
def icon(path, size):
    gi.require_version("Gtk", "3.0")
    from gi.repository import Gio, Gtk  # slow to load, and rarely needed

    if path.endswith(".desktop"):
        image = Gio.DesktopAppInfo.new_from_filename(path).get_icon()
    else:
        image = Gio.File.new_for_path(path).query_info("standard::icon", 0, None).get_icon()
    found = image and Gtk.IconTheme.get_default().lookup_by_gicon(image, size, Gtk.IconLookupFlags.FORCE_SIZE)
    if not found:
        return {"png": ""}
    _, png = found.load_icon().save_to_bufferv("png", [], [])
    return {"png": base64.b64encode(png).decode()}
