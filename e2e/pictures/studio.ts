import { basename, join } from 'node:path';
import { DatabaseSync } from 'node:sqlite';
import { expect, type Page, type TestType } from '@playwright/test';
import type { RemoteShell } from '#e2e/shell/remote.ts';
import { type WindowType, windowConfigs } from '#main/core/windows/window-configs.ts';
import { projectRoot } from '#scripts/lib/project.ts';
import { windowTypeOf } from '#scripts/running/attach.ts';
import { type LanguageCode, supportedLanguages } from '#shared/i18n/language.ts';
import { test } from '../fixtures.ts';
import { findBarriers } from '../steps/find-barriers.ts';
import type { Person } from '../steps/people.ts';
import { type Texts, textsIn } from '../texts.ts';
import { StudioApplication } from './studio-application.ts';

export { expect } from '@playwright/test';

const pictureFolder = join(projectRoot, 'out/pictures');

/** What a maximised window fills on the screen of many, on an old one and on a large one. */
const MAXIMIZED = { width: 1440, height: 900 };
const SMALL = { width: 800, height: 600 };
const LARGE = { width: 1920, height: 1080 };

type Credentials = Pick<Person, 'email' | 'password'>;

interface Studio {
  language: LanguageCode;
  t: Texts;
  /** Shows a page of the application afresh, in a window of its usual size; nobody is signed in but the user. */
  open(type: WindowType, user?: Credentials): Promise<Page>;
  /** What lies outside the pages. */
  shell(): RemoteShell;
  /**
   * Writes down what the page shows, in light and dark, and sees that everybody can use it. The names begin with that of
   * the scene's file.
   */
  take(page: Page, state: string, options?: TakeOptions): Promise<void>;
}

interface TakeOptions {
  /** Also in a small window and in a large one. */
  everySize?: boolean;
  /** The pointer is part of the state, as while something is dragged. */
  keepPointer?: boolean;
}

export const studio = test.extend<Studio, { studioApplication: StudioApplication }>({
  language: ['ko', { option: true }],
  t: ({ language }, use) => use(textsIn(language)),

  /** One serves all scenes of a worker. */
  studioApplication: [
    async ({ service }, use) => {
      const studioApplication = new StudioApplication(service);
      await use(studioApplication);
      await studioApplication.stop();
    },
    { scope: 'worker' },
  ],

  shell: ({ studioApplication }, use) => use(() => studioApplication.current.shell),

  open: ({ studioApplication, service, language }, use) =>
    use(async (type, user) => {
      const application = await studioApplication.signedInAs(
        type === 'auth' ? undefined : (user ?? service.account),
      );
      const [page] = application.pages;
      if (!page) throw new Error('The window has closed');
      await page.evaluate((value) => window.torvan.config.set('language', value), language);
      await page.context().clearCookies();
      {
        using db = new DatabaseSync(join(application.userData, 'local.db'), { timeout: 5000 });
        db.exec('DELETE FROM auth_token_secure; DELETE FROM project');
      }
      if (user) {
        const answer = await page.request.post(`${service.address}/auth/login`, { data: user });
        if (!answer.ok()) throw new Error(`${user.email} could not sign in`);
      }
      await page.setViewportSize(usualSize(type));
      await page.evaluate(() => {
        // One window shows all pages: what the last one had open goes with it.
        localStorage.clear();
        sessionStorage.clear();
        history.replaceState(null, '');
        // The guide for newcomers would stand before everything else.
        localStorage.setItem('onboarded', 'true');
        return window.torvan.project.registerProject(null);
      });
      await page.goto(new URL(`${type}.html`, page.url()).href);
      return page;
    }),

  take: ({ language }, use, { titlePath: [file = ''] }) =>
    use(async (page, state, { everySize, keepPointer } = {}) => {
      // Nothing shall look touched by chance.
      if (!keepPointer) await page.mouse.move(0, 0);
      const takeAs = async (name: string) => {
        for (const theme of ['dark', 'light'] as const) {
          await showTheme(page, theme);
          await untilDrawn(page);
          const path = join(
            pictureFolder,
            `${basename(file, '.pictures.ts')}-${name}-${language}-${theme}.png`,
          );
          await page.screenshot({ path, animations: 'disabled' });
          expect.soft(await findBarriers(page), basename(path)).toEqual([]);
        }
      };
      await takeAs(state);
      if (!everySize) return;
      const type = windowTypeOf(page) as WindowType;
      const { maximize, minWidth = 0, minHeight = 0 } = windowConfigs[type];
      const { width, height } = maximize ? SMALL : { width: 0, height: 0 };
      await page.setViewportSize({ width: Math.max(width, minWidth), height: Math.max(height, minHeight) });
      await takeAs(`${state}-small`);
      await page.setViewportSize(LARGE);
      await takeAs(`${state}-large`);
      await page.setViewportSize(usualSize(type));
    }),
});

/** A scene leads a page into states that are worth a look. */
export const scene = inEveryLanguage(studio);

export function inEveryLanguage<Fixtures extends { language: LanguageCode }, WorkerFixtures extends object>(
  test: TestType<Fixtures, WorkerFixtures>,
) {
  return (name: string, play: Parameters<typeof test>[2]) => {
    for (const language of supportedLanguages) {
      test.describe(language, () => {
        test.use({ language } as Parameters<typeof test.use>[0]);
        test(name, play);
      });
    }
  };
}

/** Connects folders, the last one last. */
export async function connect(page: Page, folders: readonly string[]): Promise<void> {
  for (const folder of folders)
    await page.evaluate((path) => window.torvan.project.getProjectId(path), folder);
}

/** Web views are redrawn with a delay after their size has changed. */
async function untilDrawn(page: Page): Promise<void> {
  const isDrawn = () =>
    [...document.querySelectorAll('webview')].every((view) => {
      const picture = view.querySelector('canvas');
      return !picture?.checkVisibility({ visibilityProperty: true }) || picture.width === view.clientWidth;
    });
  await expect.poll(() => page.evaluate(isDrawn)).toBe(true);
}

function usualSize(type: WindowType) {
  const { maximize, width = 0, height = 0 } = windowConfigs[type];
  return maximize ? MAXIMIZED : { width, height };
}

/** The application has a switch of its own, other pages go by the system's. */
async function showTheme(page: Page, theme: 'light' | 'dark'): Promise<void> {
  await page.emulateMedia({ colorScheme: theme });
  await page.evaluate((isDark) => {
    if (document.documentElement.classList.contains('dark-mode') !== isDark)
      window.dispatchEvent(new Event('toggle-dark-mode'));
  }, theme === 'dark');
}
