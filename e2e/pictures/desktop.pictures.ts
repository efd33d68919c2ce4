/*
 * Renders the HTML of the panel and the border in an ordinary browser page instead of windows over
 * a real desktop. drawPanels runs the script for each state in the panel page and returns the
 * markup that results. One scene sets the panels out in two columns; the other places a single
 * panel and the border in frames, at the position that placePanel works out. Both replace the page
 * after drawing, so the markup has to carry all that a state needs.
 */
import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import type { Page } from '@playwright/test';
import { glowPage } from '#main/features/computer-use/overlay/glow-windows.ts';
import type { PanelState } from '#main/features/computer-use/overlay/panel-content.ts';
import { panelPage, showStateScript } from '#main/features/computer-use/overlay/panel-page.ts';
import { placePanel } from '#main/features/computer-use/overlay/place-panel.ts';
import { projectRoot } from '#scripts/lib/project.ts';
import type { LanguageCode } from '#shared/i18n/language.ts';
import type { Texts } from '../texts.ts';
import { scene } from './studio.ts';

/**
 * Used as the viewport and as the work area, so that the position worked out for the panel fits
 * what the picture shows.
 */
const SCREEN = { width: 1440, height: 900 };

/** The panel uses the font of the system. This one is about as wide as those of Windows and macOS. */
const font = join(projectRoot, 'node_modules/pretendard/dist/web/variable/woff2/PretendardVariable.woff2');
/**
 * The font is written into the style as base64, because a page made with setContent, or a frame
 * made from srcdoc, has no folder from which to load it.
 */
const likeSystemFont = `<style>
  @font-face { font-family: Pretendard; font-weight: 45 920; src: url(data:font/woff2;base64,${readFileSync(font, 'base64')}); }
  body { font-family: Pretendard; }
</style>`;

/**
 * The background follows the colour scheme by itself, so the same markup serves for light and dark
 * pictures.
 */
const desktop = `<style>
  html { background: #61707e; }
  @media (prefers-color-scheme: dark) { html { background: #2b333c; } }
</style>`;

/** Returns the HTML of the panel in each state. */
async function drawPanels(page: Page, t: Texts, states: PanelState[]): Promise<string[]> {
  await page.setContent(panelPage + likeSystemFont);
  const panels = [];
  for (const state of states) {
    await page.evaluate(showStateScript(state, t));
    // The font loads when text first appears, which changes the width of the text: lay it out again.
    await page.evaluate(async () => void (await document.fonts.ready));
    await page.evaluate(showStateScript(state, t));
    // The next state is drawn into the same page, so the markup is copied out as a string first.
    panels.push(await page.locator('body').innerHTML());
  }
  return panels;
}

const samples = (language: LanguageCode) =>
  ({
    ko: {
      app: '메일',
      file: '2025년 6월 재고 조사.xlsx',
      label: '보내기',
      reason: '공급처에 주문서를 보내려고 해요',
    },
    en: {
      app: 'Mail',
      file: 'Stock count, June 2025.xlsx',
      label: 'Send',
      reason: 'send the order to the supplier',
    },
  })[language];

scene('the panel over the desktop', async ({ page, language, take, t }) => {
  const { app, file, label, reason } = samples(language);
  // Two states repeat the reason to show what the panel does with text that is too long for it.
  // The numbers of the countdown belong together: with 2 of 3 seconds left, one third has passed,
  // hence 0.333.
  const panels = await drawPanels(page, t, [
    { kind: 'running', step: `${t('computerUse:action.type')} · 120` },
    { kind: 'running', step: null },
    { kind: 'running', step: `${t('computerUse:action.type')} · ${file} ${reason} ${reason}` },
    { kind: 'recheck' },
    { kind: 'countdown', secs: 3, progress: 0 },
    { kind: 'countdown', secs: 2, progress: 0.333 },
    { kind: 'hold' },
    { kind: 'done' },
    { kind: 'stopped' },
    { kind: 'login', detect: true },
    { kind: 'login', detect: false },
    { kind: 'login_detected' },
    { kind: 'ask_app', app, reason },
    { kind: 'edit', file },
    { kind: 'edit', file: `${reason} ${reason} ${file}` },
    { kind: 'confirm', label, key: false },
  ]);
  await page.setViewportSize(SCREEN);
  // Without break-inside a panel could be split between the foot of one column and the top of the
  // next.
  const columns = `<style>body { columns: 2; width: 1040px; margin: 40px auto; } .panel { margin: 0 0 26px; break-inside: avoid; }</style>`;
  const root = `<!doctype html><html lang="${language}">`;
  await page.setContent(root + panelPage + likeSystemFont + desktop + columns + panels.join(''));
  await take(page, 'panel');
});

scene('the border around the screen', async ({ page, language, take, t }) => {
  const [panel] = await drawPanels(page, t, [
    { kind: 'running', step: `${t('computerUse:action.type')} · 120` },
  ]);
  const workArea = { x: 0, y: 0, ...SCREEN };
  // Has to stay equal to the width and height of the frame for the panel below, or the position is
  // worked out for another size.
  const window = { width: 512, height: 92 };
  const { x, y } = placePanel({ workArea, window, shadow: 16, appWindows: [], point: null });
  await page.setViewportSize(SCREEN);
  // The content sits in an attribute with double quotes, so both characters are escaped, the
  // ampersand first. In the other order a quote would become &quot; and then &amp;quot;, and show
  // up as text.
  const frame = (title: string, content: string, style: string) =>
    `<iframe title="${title}" style="position: fixed; border: 0; ${style}"
      srcdoc="${content.replaceAll('&', '&amp;').replaceAll('"', '&quot;')}"></iframe>`;
  // Frames keep the styles of the two pages apart. The panel comes after the border, so it is
  // painted on top.
  await page.setContent(
    [
      `<!doctype html><html lang="${language}"><title>Desktop</title>`,
      desktop,
      frame('Border', glowPage, 'inset: 0; width: 100%; height: 100%'),
      frame(
        'Panel',
        panelPage + likeSystemFont + panel,
        `left: ${x}px; top: ${y}px; width: 512px; height: 92px`,
      ),
    ].join(''),
  );
  await take(page, 'border');
});
