import type { Translate } from '../../../core/i18n/i18n-service.ts';
import { isAnswer } from './overlay.ts';
import { describePanel, type PanelButton, type PanelState, SECONDS } from './panel-content.ts';
import { panelIcons } from './panel-icons.ts';

export const PANEL_WIDTH = 480;
/** Space around the panel in its window, for the shadow. */
export const PANEL_MARGIN = 16;
/** The scheme of the panel's buttons, which are links. Its window handles them, not the system. */
export const ACTION_SCHEME = 'torvan-cu://';

/** The same in the light and the dark theme, because the panel lies over windows of other applications. */
const styles = `
  html { overflow: hidden; background: transparent; }
  body { margin: ${PANEL_MARGIN}px; font: 13px/18px system-ui, sans-serif; user-select: none; cursor: default; }
  .panel {
    box-sizing: border-box; display: flex; align-items: center; gap: 8px;
    width: ${PANEL_WIDTH}px; min-height: 60px; padding: 10px 10px 10px 14px;
    border: 1px solid rgb(24 26 32 / 12%); border-radius: 14px; color: #1c1d20; background: #fff;
    box-shadow: 0 2px 4px rgb(18 19 22 / 10%), 0 6px 10px rgb(18 19 22 / 18%);
  }
  .icon { position: relative; display: grid; flex: none; place-items: center; width: 26px; height: 26px; color: #5b5f67; }
  .icon.key { color: #3558cc; }
  .icon svg { display: block; }
  .icon.ring svg { rotate: -90deg; }
  .icon.ring .rest { transition: stroke-dashoffset 200ms linear; }
  .icon.ring b { position: absolute; inset: 0; display: grid; place-items: center; color: #1c1d20; font-size: 11px; font-weight: 600; }
  .pulse { width: 10px; height: 10px; border-radius: 50%; background: #3558cc; animation: pulse 1.2s ease-in-out infinite; }
  .texts { flex: 1; min-width: 0; }
  .title { font-weight: 600; }
  .title.long { font-size: 12px; }
  .description { color: #5b5f67; font-size: 12px; font-variant-numeric: tabular-nums; }
  .line .title, .line .description { overflow: hidden; text-overflow: ellipsis; white-space: nowrap; }
  .buttons { display: flex; flex: none; gap: 6px; }
  a {
    box-sizing: border-box; display: flex; align-items: center; height: 30px; padding: 0 7px;
    border: 1px solid #c3c5cb; border-radius: 8px; color: inherit; background: #fff;
    font-size: 12px; font-weight: 500; white-space: nowrap; text-decoration: none; -webkit-user-drag: none;
  }
  a:hover { background: #f1f1f4; }
  a:active { background: #e6e7eb; }
  a.primary { border-color: transparent; color: #fff; background: #2a2b2f; }
  a.primary:hover { background: #3d3f45; }
  a.blue { border-color: transparent; color: #fff; background: #3558cc; }
  a.blue:hover { background: #2a49b0; }
  kbd { margin-left: 6px; color: #5b5f67; font: inherit; }
  .stacked { display: block; padding: 14px 16px; }
  .stacked .texts { max-height: 240px; overflow: auto; line-height: 20px; overflow-wrap: anywhere; }
  .stacked .buttons { margin-top: 12px; }
  @keyframes pulse { 50% { opacity: 0.35; } }
  @media (prefers-reduced-motion) {
    .pulse { animation: none; }
    .icon.ring .rest { transition: none; }
  }
`;

/** How long a press counts for the button that was there before the panel showed something else. */
const REACTION_MS = 500;

/**
 * Buttons that steer the run work when they are pressed: until they are released, the panel may have been drawn again.
 * Answers need a whole click. The second one of a double click is ignored, because it would answer the next question.
 */
const script = `
  const steering = 'a.steering';
  let earlier = { until: 0, buttons: [] };
  let pressed;
  function draw(body, kind) {
    if (document.querySelector('.panel')?.dataset.kind !== kind)
      earlier = { until: performance.now() + ${REACTION_MS}, buttons: buttonsOnScreen() };
    document.body.innerHTML = body;
  }
  function buttonsOnScreen() {
    return [...document.querySelectorAll(steering)].map((button) => {
      const { x, y, width, height } = button.getBoundingClientRect();
      return { button, x: x + screenX, y: y + screenY, width, height };
    });
  }
  function buttonBefore(left, top) {
    if (performance.now() > earlier.until) return undefined;
    return earlier.buttons.find(
      ({ x, y, width, height }) => left >= x && left <= x + width && top >= y && top <= y + height,
    )?.button;
  }
  addEventListener('pointerdown', ({ button, target, clientX, clientY }) => {
    if (button !== 0) return;
    pressed = buttonBefore(clientX + screenX, clientY + screenY) ?? target.closest(steering);
    if (pressed) location.href = pressed.href;
  });
  addEventListener('click', (event) => {
    if (event.detail > 1 || (event.detail === 1 && pressed)) event.preventDefault();
  });
`;

/** Empty; `showStateScript` fills the body. */
export const panelPage = `<!doctype html><meta charset="utf-8"><title>Torvan</title><style>${styles}</style><script>${script}</script><body></body>`;

export function renderPanelBody(state: PanelState, translate: Translate): string {
  const { icon, title, description, buttons } = describePanel(state, translate);
  const texts = [
    `<div class="title">${escapeHtml(title)}</div>`,
    description && `<div class="description">${fillSeconds(escapeHtml(description), state)}</div>`,
  ];
  return [
    `<div class="panel ${icon ? 'line' : 'stacked'}" data-ui="computer-use-panel.root" data-kind="${state.kind}">`,
    icon && `<div class="icon ${icon}" aria-hidden="true">${panelIcons[icon]}${secondsInRing(state)}</div>`,
    `<div class="texts" role="status">${texts.filter(Boolean).join('')}</div>`,
    buttons.length > 0 && `<div class="buttons">${buttons.map(renderButton).join('')}</div>`,
    '</div>',
  ]
    .filter(Boolean)
    .join('');
}

/** Draws the state and returns the height that it needs. */
export function showStateScript(state: PanelState, translate: Translate): string {
  const countdown = state.kind === 'countdown' ? countdownScript(state.secs, state.progress) : '';
  return `(() => {
    draw(${JSON.stringify(renderPanelBody(state, translate))}, '${state.kind}');
    ${countdown}
    const title = document.querySelector('.title');
    title.classList.toggle('long', title.scrollWidth > title.clientWidth);
    return Math.ceil(document.body.firstElementChild.getBoundingClientRect().height);
  })()`;
}

export function countdownScript(secs: number, progress: number): string {
  return `
    for (const element of document.querySelectorAll('.secs')) element.textContent = '${Math.round(secs)}';
    document.querySelector('.rest')?.setAttribute('stroke-dashoffset', '${progress.toFixed(3)}');`;
}

function renderButton({ action, label, style }: PanelButton): string {
  // A label may end with the key that does the same.
  const text = escapeHtml(label).replace(/(?<= )Esc$/, '<kbd>Esc</kbd>');
  const name = `computer-use-panel.${action}`;
  const classes = [style, !isAnswer(action) && 'steering'].filter(Boolean).join(' ');
  return `<a class="${classes}" href="${ACTION_SCHEME}${action}" data-ui="${name}">${text}</a>`;
}

function secondsInRing(state: PanelState): string {
  return state.kind === 'countdown' ? `<b class="secs">${Math.round(state.secs)}</b>` : '';
}

function fillSeconds(text: string, state: PanelState): string {
  if (state.kind !== 'countdown') return text;
  return text.replace(SECONDS, `<span class="secs">${Math.round(state.secs)}</span>`);
}

function escapeHtml(text: string): string {
  const entities: Record<string, string> = {
    '&': '&amp;',
    '<': '&lt;',
    '>': '&gt;',
    '"': '&quot;',
    "'": '&#39;',
  };
  return text.replace(/[&<>"']/g, (character) => entities[character] ?? '');
}
