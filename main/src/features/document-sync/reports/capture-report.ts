import type { FailureReport } from './failure-reporter.ts';

const MAX_TAG_LENGTH = 200;

/** Sends one message to where a deployment collects them. */
export type SendMessage = (
  message: string,
  details: { level: 'warning'; tags: Record<string, string>; extra: object },
) => void;

export function captureDocSyncFailureReport(sendMessage: SendMessage, report: FailureReport): void {
  const { errorKey, causeKey, cause, firstAt, lastAt, ...counts } = report;
  sendMessage(
    `[DocumentSync:PermanentFailure:${errorKey}:${causeKey}] 파일 ${report.fileCount}개 처리 실패`,
    {
      level: 'warning',
      tags: {
        doc_sync_error: errorKey,
        doc_sync_cause: causeKey.slice(0, MAX_TAG_LENGTH),
        ...(cause?.s3Code && { doc_sync_s3_code: cause.s3Code }),
      },
      extra: {
        ...counts,
        firstAt: new Date(firstAt).toISOString(),
        lastAt: new Date(lastAt).toISOString(),
        causeCodes: cause?.codes ?? [],
        causeDetail: cause?.detail,
        serverErrorCode: cause?.serverErrorCode,
      },
    },
  );
}
