import { expect, test } from 'vitest';
import css from './tokens.css?raw';

const [light = '', dark = ''] = css.split(':root.dark-mode');
const lightTokens = tokensOf(light);
const themes = { light: lightTokens, dark: { ...lightTokens, ...tokensOf(dark) } };

const surfaces = ['surface', 'surface-frame', 'surface-raised'];
const texts = [
  'text',
  'text-muted',
  'text-faint',
  'accent-text',
  'danger-text',
  'success-text',
  'warning-text',
];
const pairs = [
  ...texts.flatMap((text) => surfaces.map((surface) => [text, surface])),
  ...['accent', 'accent-hover', 'accent-pressed', 'danger', 'danger-hover', 'danger-pressed'].map((fill) => [
    'on-accent',
    fill,
  ]),
  ['accent-text', 'accent-soft'],
  ['danger-text', 'danger-soft'],
  ['text', 'accent-soft'],
  ['text-inverse', 'surface-inverse'],
] as [string, string][];

test.each(Object.entries(themes))(
  'every text of the %s theme can be read on what it stands on',
  (_name, tokens) => {
    const tooFaint = pairs.filter(([text, ground]) => !(contrastOf(tokens[text], tokens[ground]) >= 4.5));
    expect(tooFaint).toEqual([]);
  },
);

function tokensOf(block: string): Record<string, string> {
  return Object.fromEntries(
    [...block.matchAll(/--color-([\w-]+): (#\w{6});/g)].map(([, name, value]) => [name, value]),
  );
}

/** As the accessibility guidelines define it. */
function contrastOf(one: string | undefined, other: string | undefined): number {
  const [darker = 0, lighter = 0] = [luminanceOf(one), luminanceOf(other)].sort((a, b) => a - b);
  return (lighter + 0.05) / (darker + 0.05);
}

function luminanceOf(color = ''): number {
  const [red = 0, green = 0, blue = 0] = [1, 3, 5].map((start) => {
    const part = Number.parseInt(color.slice(start, start + 2), 16) / 255;
    return part <= 0.04045 ? part / 12.92 : ((part + 0.055) / 1.055) ** 2.4;
  });
  return 0.2126 * red + 0.7152 * green + 0.0722 * blue;
}
