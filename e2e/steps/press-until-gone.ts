import { expect, type Locator } from '@playwright/test';

/** Questions for consent ignore clicks right after they appear, so this clicks until the button is gone. */
export async function pressUntilGone(button: Locator): Promise<void> {
  await button.waitFor();
  await expect(async () => {
    // On a busy machine it may have gone since the last look.
    if (await button.isVisible()) await button.click({ timeout: 1000 });
    await expect(button).toBeHidden({ timeout: 1000 });
  }).toPass();
}
