import { expect, type Page } from '@playwright/test';
import type { Texts } from '../texts.ts';

/** With the keyboard alone. */
export async function answerSurvey(page: Page, t: Texts): Promise<void> {
  const { keyboard } = page;
  const choose = async (question: string) => {
    await expect(page.getByRole('heading', { name: question })).toBeVisible();
    await keyboard.press('ArrowDown');
    await keyboard.press('Enter');
  };
  await choose(t('onboarding:role.title'));
  await choose(t('onboarding:jtbd.title'));
  await expect(page.getByRole('heading', { name: t('onboarding:profile.title') })).toBeVisible();
  await keyboard.type('Torvan');
  await keyboard.press('Tab');
  await keyboard.press('ArrowRight');
  await keyboard.press('Tab');
  await keyboard.type('01012345678');
  await keyboard.press('Enter');
  await choose(t('onboarding:channel.title'));
}
