/** Switches in the form `--name` or `--name=value`, as Chromium and Electron read them. */
class CommandLine {
  readonly #switches: readonly string[];

  constructor(args: readonly string[]) {
    this.#switches = args.filter((argument) => argument.startsWith('--'));
  }

  hasSwitch(name: string): boolean {
    return this.#switches.some((given) => isSwitch(given, name));
  }

  /** Of a switch given twice the later one counts. */
  getSwitchValue(name: string): string {
    return this.#switches.findLast((given) => isSwitch(given, name))?.slice(`--${name}=`.length) ?? '';
  }
}

function isSwitch(given: string, name: string): boolean {
  return given === `--${name}` || given.startsWith(`--${name}=`);
}

export const commandLine = new CommandLine(process.argv.slice(1));
