import { once } from 'node:events';
import { copyFileSync, mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { headlessScreen } from '#chromium-shell/browser/headless-screen.ts';
import { Display } from '#chromium-shell/testing/display.ts';
import { Processes } from '#main/core/processes/processes.ts';
import { createHelperBridge } from '../../../driver/helper-bridge.ts';
import { createHelperDriver } from '../../../driver/helper-driver.ts';
import type { ConnectedHelper, EditorApp } from '../../testing/edited-document.ts';

/** The helper program for Linux, which the setting `computerUseHelper` can name. */
export const linuxHelper = join(import.meta.dirname, '../helper/helper.py');

/** The GTK application for tests. */
export const notesApp = join(import.meta.dirname, 'notes_app.py');

const drawnApp = join(import.meta.dirname, 'drawn_app.py');

/**
 * Without mouse bindings, because the window manager delays clicks to check them, and applications would receive them
 * after later events.
 */
const MANAGER_SETTINGS =
  '<openbox_config xmlns="http://openbox.org/3.4/rc"><focus><focusNew>yes</focusNew></focus><mouse/></openbox_config>';

const ACCESSIBILITY_SERVICE = 'org.a11y.Bus.service';

/**
 * A session bus that starts no other service of the machine: those of GNOME and KDE mount file systems into the
 * desktop's folder, which then can't be deleted.
 */
function busSettings(folder: string): string {
  const services = join(folder, 'services');
  mkdirSync(services);
  copyFileSync(`/usr/share/dbus-1/services/${ACCESSIBILITY_SERVICE}`, join(services, ACCESSIBILITY_SERVICE));
  const file = join(folder, 'bus.xml');
  writeFileSync(
    file,
    `<busconfig><type>session</type><listen>unix:dir=${folder}</listen><servicedir>${services}</servicedir>
    <policy context="default"><allow send_destination="*"/><allow receive_sender="*"/><allow own="*"/></policy></busconfig>`,
  );
  return file;
}

interface InstalledNotes {
  /** Such as `notes.exe`. */
  id?: string;
  name?: string;
  /** A file that it opens when it starts. */
  document?: string;
}

/** A virtual desktop with small applications that tests can open and use. */
export class LinuxDesktop {
  /** The environment variables for programs that run on it. */
  readonly env: NodeJS.ProcessEnv;
  /** Simulates the user's keyboard and mouse. */
  readonly display: Display;
  /** A temporary folder, deleted by `stop`. */
  readonly folder: string;
  readonly #processes: Processes;
  #pictures = 0;

  static async start(): Promise<LinuxDesktop> {
    const folder = mkdtempSync(join(tmpdir(), 'linux-desktop-'));
    const managerSettings = join(folder, 'openbox.xml');
    writeFileSync(managerSettings, MANAGER_SETTINGS);
    const display = await Display.start({ size: headlessScreen, managerSettings });
    const processes = new Processes();
    const env = {
      ...process.env,
      DISPLAY: display.name,
      XDG_RUNTIME_DIR: folder,
      XDG_DATA_HOME: folder,
      XDG_SESSION_TYPE: 'x11',
      GDK_BACKEND: 'x11',
      GTK_THEME: 'Adwaita',
      GTK_IM_MODULE: 'gtk-im-context-simple',
      GSETTINGS_BACKEND: 'memory',
      LANG: 'C.UTF-8',
    };
    const busArgs = [`--config-file=${busSettings(folder)}`, '--nofork', '--print-address=1'];
    const bus = await processes.start('dbus-daemon', busArgs, { env });
    const [address] = await once(bus.child.stdout as NodeJS.ReadableStream, 'data');
    return new LinuxDesktop(folder, display, processes, {
      ...env,
      DBUS_SESSION_BUS_ADDRESS: `${address}`.trim(),
    });
  }

  private constructor(folder: string, display: Display, processes: Processes, env: NodeJS.ProcessEnv) {
    this.folder = folder;
    this.display = display;
    this.#processes = processes;
    this.env = env;
  }

  /** Adds the test application to the installed ones, with its own id and name. */
  installNotes({ id = 'notes.exe', name = 'Notes', document = '' }: InstalledNotes = {}): EditorApp {
    this.#install(id, name, `${notesApp} ${id} "${document}"`);
    return { id, mod: 'ctrl', close: { key: 'w', mods: ['ctrl'] } };
  }

  /** Adds one that draws itself and describes nothing. `done` lists what its controls and keys have done. */
  installDrawnApp({ id = 'post.exe', name = 'Post' } = {}): { id: string; done(): string[] } {
    const log = join(this.folder, `${id}.log`);
    writeFileSync(log, '');
    this.#install(id, name, `${drawnApp} ${id} ${log}`);
    return { id, done: () => readFileSync(log, 'utf8').split('\n').slice(0, -1) };
  }

  #install(id: string, name: string, program: string): void {
    const applications = join(this.folder, 'applications');
    mkdirSync(applications, { recursive: true });
    const entry = [
      '[Desktop Entry]',
      'Type=Application',
      `Name=${name}`,
      `Exec=${program}`,
      'Icon=text-x-generic',
    ];
    writeFileSync(join(applications, `${id}.desktop`), entry.join('\n'));
  }

  /** Starts a helper program on this desktop. */
  connectHelper(): ConnectedHelper {
    const { env } = this;
    const bridge = createHelperBridge(linuxHelper, {
      start: (path, args, options) => this.#processes.start(path, args, { ...options, env }),
    });
    const tempFile = () => join(this.folder, `${++this.#pictures}.png`);
    return { bridge, driver: createHelperDriver({ platform: 'windows', bridge, tempFile }) };
  }

  /** Also ends the applications on it. */
  stop(): void {
    this.display.stop();
    this.#processes.dispose();
    rmSync(this.folder, { recursive: true, force: true });
  }
}
