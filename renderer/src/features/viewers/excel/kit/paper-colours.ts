import { ICanvasColorService } from '@univerjs/preset-sheets-core';
import { Injector, Plugin, setDependencies, UniverInstanceType } from '@univerjs/presets';

/** The kit's names for the colours of its headers and scroll bars. */
const FRAME_COLOURS: Partial<Record<string, string>> = {
  'gray.0': '--color-page',
  'gray.50': '--color-surface-frame',
  'gray.200': '--color-hairline',
  'gray.300': '--color-control-border',
  'gray.400': '--color-control-border-strong',
  'gray.500': '--color-control-border-strong',
  'gray.900': '--color-text-muted',
};

/**
 * The colours that the grid is drawn with. The names of tokens stand for these, and the colours of the document
 * for ink on paper, which the dark theme dims.
 */
export class PaperColours implements ICanvasColorService {
  readonly #known = new Map<string, string>();

  getRenderColor(colour: string): string {
    const known = this.#known.get(colour);
    if (known) return known;
    const token = FRAME_COLOURS[colour] ?? (colour.startsWith('--') && colour);
    const shown = token ? opaque(readToken(token)) : onPaper(colour, readToken('--color-page'));
    this.#known.set(colour, shown);
    return shown;
  }

  /** The theme has changed. */
  forget(): void {
    this.#known.clear();
  }
}

export function readToken(name: string): string {
  return getComputedStyle(document.documentElement).getPropertyValue(name).trim();
}

/** Makes translucent colours opaque. The kit draws some lines repeatedly, which would make them darker. */
function opaque(colour: string): string {
  const ground = channelsOf(readToken('--color-surface-frame'));
  const [red = 0, green = 0, blue = 0, alpha = 1] = channelsOf(colour);
  const mixed = [red, green, blue].map((channel, i) =>
    Math.round(channel * alpha + (ground[i] ?? 0) * (1 - alpha)),
  );
  return `rgb(${mixed.join(' ')})`;
}

function onPaper(colour: string, paper: string): string {
  const ground = channelsOf(paper);
  const [red, green, blue, alpha] = channelsOf(colour).map((channel, i) =>
    i < 3 ? Math.round((channel * (ground[i] ?? 255)) / 255) : channel,
  );
  return `rgb(${red} ${green} ${blue} / ${alpha})`;
}

const reader = new OffscreenCanvas(1, 1).getContext('2d');

/** Parses a colour by means of the browser, which returns one of two notations. */
function channelsOf(colour: string): number[] {
  if (!reader) return [0, 0, 0, 1];
  reader.fillStyle = '#000000';
  reader.fillStyle = colour;
  const text = reader.fillStyle;
  if (!text.startsWith('#')) return (text.match(/[\d.]+/g) ?? []).map(Number);
  return [...(text.match(/[\da-f]{2}/g) ?? []).map((digits) => Number.parseInt(digits, 16)), 1];
}

/** Hands the colours to the kit before it draws anything. */
export class PaperColoursPlugin extends Plugin {
  static override pluginName = 'torvan-paper-colours';
  static override type = UniverInstanceType.UNIVER_UNKNOWN;
  readonly #colours: PaperColours;
  protected override _injector: Injector;

  constructor({ colours }: { colours: PaperColours }, injector: Injector) {
    super();
    this.#colours = colours;
    this._injector = injector;
  }

  override onStarting(): void {
    this._injector.replace([ICanvasColorService, { useValue: this.#colours }]);
  }
}
setDependencies(PaperColoursPlugin, [Injector], 1);
