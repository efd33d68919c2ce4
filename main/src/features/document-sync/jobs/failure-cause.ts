import { AppError, codePartsOf } from '#shared/errors/app-error.ts';

const MAX_DETAIL_LENGTH = 240;
/** Why a file failed, without anything that tells which file it was. */
export interface FailureCause {
  codes: string[];
  s3Code?: string;
  serverErrorCode?: string;
  detail?: string;
}

export function summarizeCause(error: unknown, path: string): FailureCause {
  if (!(error instanceof AppError)) {
    if (!(error instanceof Error)) return { codes: [typeof error] };
    return withoutGaps({ codes: [error.name], detail: redactFailureDetail(error.message, path) });
  }
  const body = typeof error.meta.body === 'string' ? error.meta.body : undefined;
  const s3Code = textOfElement(body, 'Code');
  const message = textOfElement(body, 'Message') ?? (s3Code ? error.message : (body ?? error.message));
  const { serverErrorCode } = error.meta;
  return withoutGaps({
    codes: codePartsOf(error.code).map(String),
    s3Code,
    serverErrorCode: ['string', 'number'].includes(typeof serverErrorCode) ? `${serverErrorCode}` : undefined,
    detail: redactFailureDetail(message, path),
  });
}

/** Failures with the same key are one problem. */
export function causeKey({ codes, s3Code, serverErrorCode }: FailureCause): string {
  const parts = [...(codes.length > 0 ? codes : ['Unknown']), s3Code, serverErrorCode];
  return parts.filter((part) => part !== undefined).join(':');
}

export function redactFailureDetail(text: string, path: string): string | undefined {
  const portablePath = path.replaceAll('\\', '/');
  const names = [path, portablePath, portablePath.split('/').at(-1) ?? ''].filter((name) => name !== '');
  const redacted = names
    .reduce((rest, name) => rest.replaceAll(name, '<file>'), text)
    .replace(/<Key>[\s\S]*?<\/Key>/g, '<Key><file></Key>')
    .replace(/(https?:\/\/[^\s"'<>?]*)\?[^\s"'<>]*/gi, '$1?<query>')
    // Folders have blanks and apostrophes in their names.
    .replace(/'(?:\/|\\\\|[a-z]:[\\/]).*'/gis, "'<path>'")
    .replace(/[a-z]:\\[^\s"'<>]*|\\\\[^\s"'<>]+/gi, '<path>')
    .replace(/\/(?:Users|home|Volumes|private|var|tmp|mnt)\/[^\s"'<>]*/g, '<path>')
    .replace(/\s+/g, ' ')
    .trim();
  if (redacted === '') return undefined;
  return redacted.length > MAX_DETAIL_LENGTH ? `${redacted.slice(0, MAX_DETAIL_LENGTH)}…` : redacted;
}

function textOfElement(xml: string | undefined, name: string): string | undefined {
  const text = xml && new RegExp(`<${name}>([^<]{1,200})</${name}>`).exec(xml)?.[1];
  return text?.trim() || undefined;
}

function withoutGaps(cause: FailureCause): FailureCause {
  return Object.fromEntries(Object.entries(cause).filter(([, value]) => value !== undefined)) as FailureCause;
}
