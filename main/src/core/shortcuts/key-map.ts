import type { Input } from 'electron';

/** Physical keys: with a Korean input method the characters differ. */
const SCOPE_KEYS: Record<string, Record<string, string>> = {
  canvas: {
    Equal: 'zoomIn',
    NumpadAdd: 'zoomIn',
    Minus: 'zoomOut',
    NumpadSubtract: 'zoomOut',
    Digit0: 'resetZoom',
    Numpad0: 'resetZoom',
  },
};

export function commandOf(input: Input, scope: string, platform: NodeJS.Platform): string | null {
  return (hasCommandKey(input, platform) && SCOPE_KEYS[scope]?.[input.code]) || null;
}

export function closesActivePanel(input: Input, platform: NodeJS.Platform): boolean {
  return hasCommandKey(input, platform) && !input.shift && input.code === 'KeyW';
}

/** Command on macOS, Control elsewhere, and no other modifier. */
function hasCommandKey({ control, meta, alt }: Input, platform: NodeJS.Platform): boolean {
  return !alt && (platform === 'darwin' ? meta && !control : control && !meta);
}
