import { diagnosticsRuntimeLimits } from '#shared/diagnostics/limits.ts';
import { AppError } from '#shared/errors/app-error.ts';
import { fileNameOf } from '../log/values.ts';
import type { TicketRequest, TicketResult, UploadTicket } from './client.ts';

type TicketOutcome =
  'ticket' | 'already_processed' | 'server_exclusive' | 'server_rejected' | 'missing_result';

interface Answer {
  outcome: TicketOutcome;
  ticket?: UploadTicket;
  refusal?: AppError;
  /** What the service said of a content that it takes from nobody, or not now. */
  details?: object;
}

/** What the service's answer means for a file with this content. */
export function judgeTicketResult(hash: string, result: TicketResult | undefined): Answer {
  const refuse = (outcome: TicketOutcome, kind: string, message: string, meta?: object): Answer => ({
    outcome,
    refusal: new AppError({ code: ['UploadTicket', kind], message: `${message}: ${hash}`, ...meta }),
  });
  if (!result) return refuse('missing_result', 'Exclusive', 'No ticket returned for hash');
  if (result.kind === 'Ticket') return { outcome: 'ticket', ticket: result.ticket };
  if (result.kind === 'AlreadyProcessed') {
    return refuse('already_processed', 'AlreadyProcessed', 'Already processed');
  }
  const { success, status, errorCode } = result;
  const outcome = success ? 'server_exclusive' : 'server_rejected';
  const kind = success ? 'Exclusive' : 'Rejected';
  return {
    ...refuse(outcome, kind, `Upload ticket ${outcome}`, { serverErrorCode: errorCode }),
    details: { success, ...(status && { status }), ...(errorCode && { errorCode }) },
  };
}

/** Counts files, not contents. */
export function summarizeTicketAnswers(answers: readonly (Answer & { request: TicketRequest })[]) {
  const count = (wanted: TicketOutcome) => answers.filter(({ outcome }) => outcome === wanted).length;
  const refused = {
    serverExclusive: count('server_exclusive'),
    serverRejected: count('server_rejected'),
    missingResult: count('missing_result'),
  };
  const samples = answers.slice(0, diagnosticsRuntimeLimits.documentSyncUploadTicketSampleMaxCount);
  return {
    ticket: count('ticket'),
    alreadyProcessed: count('already_processed'),
    exclusive: refused.serverExclusive + refused.serverRejected + refused.missingResult,
    ...refused,
    resultSamples: samples.map(({ request, outcome, details }) => ({
      name: fileNameOf(request.filePath),
      result: outcome,
      contentType: request.contentType,
      ...details,
    })),
    resultSamplesTruncated: answers.length > samples.length,
  };
}
