import { fileURLToPath } from 'node:url';
import { defineConfig } from 'vitest/config';

const electronStandIn = fileURLToPath(new URL('./chromium-shell/electron.ts', import.meta.url));

export default defineConfig({
  resolve: { alias: { electron: electronStandIn } },
  test: {
    include: ['{shared,main,renderer,service,chromium-shell,scripts,e2e}/**/*.test.{ts,tsx}'],
    restoreMocks: true,
    // Style sheets are empty in tests, except the one whose values are tested.
    css: { include: [/tokens\.css/] },
  },
});
