// @vitest-environment jsdom
import { expect, test } from 'vitest';
import { openTestPage } from '#renderer/shared/testing/open-test-page.ts';
import { toolLabel } from './tool-names.ts';

/** The tools that work on the user's machine, by the prefix of their names. */
const tools = {
  computer:
    'screenshot ax_tree request_login click type key scroll request_apps request_enable shell upload_file',
  computer_office: 'list read edit save run close',
  browser: 'navigate go_back snapshot screenshot click type press_key scroll attach_files',
};

test('all tools that work on this machine have a readable name', async () => {
  await openTestPage('en');
  const names = Object.entries(tools).flatMap(([family, all]) =>
    all.split(' ').map((tool) => `${family}_${tool}`),
  );
  expect(names.map(toolLabel).filter((label) => label.includes('_'))).toEqual([]);
  expect(toolLabel('computer_ax_tree')).toBe('Read app screen');
});
