import path from 'node:path';
import { app } from 'electron';
import { afterEach, expect, test, vi } from 'vitest';
import { launchArguments } from './launch-arguments.ts';

afterEach(() => {
  Object.assign(process, { defaultApp: undefined });
});

test('in development the arguments also start this application', () => {
  expect(launchArguments()).toEqual([]);
  Object.assign(process, { defaultApp: true });
  vi.spyOn(process, 'argv', 'get').mockReturnValue(['electron', 'torvan', '--user-data-dir=data']);
  vi.spyOn(app.commandLine, 'getSwitchValue').mockReturnValue('data');
  expect(launchArguments()).toEqual([path.resolve('torvan'), `--user-data-dir=${path.resolve('data')}`]);
});
