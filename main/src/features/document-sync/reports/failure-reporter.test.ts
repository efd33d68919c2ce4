import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { createTestConfig } from '../../../core/config/testing/test-config.ts';
import { captureDocSyncFailureReport } from './capture-report.ts';
import { type FailureReport, PermanentFailureReporter } from './failure-reporter.ts';
import { failureReportSentAt } from './sent-at.ts';

const MINUTE = 60_000;
const HOUR = 60 * MINUTE;

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

function startReporter(stored: Record<string, number> = {}) {
  const config = createTestConfig({ 'document-sync.failure-report.sent-at': stored });
  const state = { isOnline: true };
  const capture = vi.fn<(report: FailureReport) => void>();
  const reporter = new PermanentFailureReporter({
    capture,
    loadSentAt: () => failureReportSentAt.load(config),
    saveSentAt: (sentAt) => failureReportSentAt.save(config, sentAt),
    isOnline: () => state.isOnline,
  });
  const fail = (errorKey: string, { count = 1, projectId = 1 } = {}) => {
    for (let i = 0; i < count; i++) {
      reporter.record({
        projectId,
        path: `${i}.pdf`,
        size: 10,
        errorKey,
        cause: { codes: ['Hash', 'Fatal'] },
      });
    }
  };
  return { reporter, capture, config, state, fail };
}

test('failures of one kind are one report, two minutes after the first', () => {
  const { capture, fail, config } = startReporter();
  fail('HashFatal', { count: 20 });
  vi.advanceTimersByTime(MINUTE);
  fail('HashFatal', { count: 10, projectId: 2 });
  vi.advanceTimersByTime(MINUTE - 1);
  expect(capture).not.toHaveBeenCalled();
  vi.advanceTimersByTime(1);
  expect(capture.mock.calls).toEqual([
    [
      expect.objectContaining({
        causeKey: 'Hash:Fatal',
        fileCount: 30,
        projectCount: 2,
        suppressedCount: 0,
        extensions: { pdf: 30 },
        sizeBuckets: { '<1KB': 30 },
      }),
    ],
  ]);
  expect(config.get('document-sync.failure-report.sent-at')).toEqual({ 'HashFatal|Hash:Fatal': Date.now() });
});

test('a kind is told once a day, over restarts too, with what was kept back', () => {
  const { capture, fail } = startReporter({
    'HashFatal|Hash:Fatal': Date.now() - 10 * HOUR,
    broken: Number.NaN,
  });
  fail('HashFatal', { count: 5 });
  vi.advanceTimersByTime(14 * HOUR);
  expect(capture).not.toHaveBeenCalled();
  fail('HashFatal');
  vi.advanceTimersByTime(2 * MINUTE);
  expect(capture).toHaveBeenCalledWith(expect.objectContaining({ fileCount: 1, suppressedCount: 5 }));
});

test('a run sends twenty reports at most, also when some cannot be sent', () => {
  const print = vi.spyOn(console, 'error').mockImplementation(() => {});
  const { reporter, capture, fail } = startReporter();
  capture.mockImplementationOnce(() => {
    throw new Error('no reporter');
  });
  for (let i = 0; i < 25; i++) fail(`Kind${i}`);
  reporter.flush();
  fail('Late');
  reporter.flush();
  expect([capture.mock.calls.length, print.mock.calls.length]).toEqual([20, 1]);
});

test('what fails offline is nobody’s fault', () => {
  const { capture, fail, state } = startReporter();
  state.isOnline = false;
  fail('HashFatal');
  state.isOnline = true;
  fail('UploadFailed');
  state.isOnline = false;
  vi.advanceTimersByTime(HOUR);
  expect(capture).not.toHaveBeenCalled();
});

test('a long cause is cut in the tags alone', () => {
  const sendMessage = vi.fn();
  const causeKey = 'x'.repeat(250);
  const counts = { fileCount: 3, suppressedCount: 0, projectCount: 1, extensions: {}, sizeBuckets: {} };
  captureDocSyncFailureReport(sendMessage, {
    errorKey: 'HashFatal',
    causeKey,
    ...counts,
    firstAt: 0,
    lastAt: 0,
  });
  expect(sendMessage).toHaveBeenCalledWith(
    `[DocumentSync:PermanentFailure:HashFatal:${causeKey}] 파일 3개 처리 실패`,
    expect.objectContaining({ tags: { doc_sync_error: 'HashFatal', doc_sync_cause: 'x'.repeat(200) } }),
  );
});
