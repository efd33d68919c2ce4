// @vitest-environment jsdom
import { act, render, screen } from '@testing-library/react';
import userEvent from '@testing-library/user-event';
import i18next from 'i18next';
import { beforeEach, expect, test, vi } from 'vitest';
import { projectPathAtom } from '#renderer/features/project/project.ts';
import { buildSettings } from '#renderer/shared/config/build-settings.ts';
import { installDismissableLayerListeners } from '#renderer/shared/layers/layer-listeners.ts';
import { pageStore } from '#renderer/shared/page-store.ts';
import { openTestPage } from '#renderer/shared/testing/open-test-page.ts';
import { OnboardingGuideDialog } from './onboarding-guide-dialog.tsx';

beforeEach(async () => {
  await openTestPage();
  localStorage.clear();
  const remove = installDismissableLayerListeners();
  return () => remove();
});

test('the guide waits for the first folder, stays until it is closed, and never comes back', async () => {
  const user = userEvent.setup({ pointerEventsCheck: 0 });
  pageStore.set(projectPathAtom, null);
  const { unmount } = render(<OnboardingGuideDialog />);
  expect(screen.queryByRole('dialog')).toBeNull();
  act(() => pageStore.set(projectPathAtom, '/papers'));
  const press = (key: 'next' | 'previous' | 'close') =>
    user.click(screen.getAllByRole('button', { name: i18next.t(key) })[0] as HTMLElement);
  const titles = (['step1', 'step2', 'step3'] as const).map((step) =>
    i18next.t(`project:onboarding.${step}.title`),
  );
  const shown = () => titles.findIndex((title) => screen.queryByRole('heading', { name: title }));

  await press('next');
  await press('previous');
  await press('next');
  await user.keyboard('{Escape}');
  await user.click(document.body);
  expect([shown(), localStorage.getItem('onboarded')]).toEqual([1, null]);
  await press('next');
  expect([shown(), screen.queryByRole('button', { name: i18next.t('next') })]).toEqual([2, null]);
  await press('close');
  expect([screen.queryByRole('dialog'), localStorage.getItem('onboarded')]).toEqual([null, 'true']);
  unmount();
  render(<OnboardingGuideDialog />);
  expect(screen.queryByRole('dialog')).toBeNull();
});

test('on the premises of a customer the guide has words of its own', () => {
  vi.spyOn(buildSettings, 'onPremisesUpdateOrigin', 'get').mockReturnValue('https://torvan.customer.example');
  pageStore.set(projectPathAtom, '/papers');
  render(<OnboardingGuideDialog />);
  expect(
    screen.getByRole('heading', { name: i18next.t('project:onboarding.onpremStep1.title') }),
  ).toBeTruthy();
});
