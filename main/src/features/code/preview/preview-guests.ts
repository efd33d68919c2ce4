import type { WebContents } from 'electron';
import { isLocalPreviewUrl } from '#shared/code/preview-address.ts';
import { pause } from '../../../core/async/pause.ts';

const LOAD_WITHIN_MS = 8_000;
const ASK_EVERY_MS = 150;
/** How long to wait for errors of scripts that run when the page loads. */
const SETTLES_AFTER_MS = 600;
const MOST_PROBLEMS = 10;
const MOST_TEXT = 1000;
/** Chromium's error code for a load that another navigation has replaced. */
const ABORTED = -3;

interface PreviewGuest {
  guest: WebContents;
  /** The first errors and failed loads since the page was opened. */
  problems: string[];
  problemCount: number;
}

/** Previews by the id of the page that shows them. */
const guests = new Map<number, PreviewGuest>();

/** Restricts a preview to local pages, and records errors in it. `mayOpen` decides where the page itself can lead. */
export function attachPreviewGuest(guest: WebContents, mayOpen = isLocalPreviewUrl): void {
  keepLocal(guest, mayOpen);
  const owner = guest.hostWebContents?.id;
  if (owner === undefined) return;
  const preview: PreviewGuest = { guest, problems: [], problemCount: 0 };
  /** Keeps a limited number, because a page can print errors without end. */
  const note = (problem: string) => {
    preview.problemCount++;
    if (preview.problems.length < MOST_PROBLEMS) preview.problems.push(problem.slice(0, MOST_TEXT));
  };
  guests.set(owner, preview);
  guest.once('destroyed', () => {
    if (guests.get(owner) === preview) guests.delete(owner);
  });
  guest.on('did-start-navigation', ({ isMainFrame, isSameDocument }) => {
    if (isMainFrame && !isSameDocument) Object.assign(preview, { problems: [], problemCount: 0 });
  });
  guest.on('console-message', ({ level, message, sourceId, lineNumber }) => {
    if (level === 'error') note(`${message} (${sourceId}:${lineNumber})`);
  });
  guest.on('did-fail-load', (_event, code, description, url, isMainFrame) => {
    if (code === ABORTED) return;
    note(`${isMainFrame ? '페이지' : '리소스'} 로드 실패: ${description} (${url})`);
  });
}

/** Waits until the page has loaded, and describes the result for the agent, which can't see it. */
export async function describePreviewLoad(
  owner: number,
  url: string,
  timeoutMs = LOAD_WITHIN_MS,
): Promise<string> {
  const deadline = performance.now() + timeoutMs;
  while (!isShown(guests.get(owner)?.guest, url)) {
    if (performance.now() > deadline) {
      return `미리보기에 ${url} 을 열도록 요청했지만 로드를 확인하지 못했습니다.`;
    }
    await pause(ASK_EVERY_MS);
  }
  await pause(SETTLES_AFTER_MS);
  const { guest, problems = [], problemCount = 0 } = guests.get(owner) ?? {};
  const title = guest?.isDestroyed() === false ? guest.getTitle().slice(0, MOST_TEXT) : '';
  return [
    `미리보기에 열었습니다: ${url}`,
    `제목: ${title || '(없음)'}`,
    problemCount > 0 ? `콘솔 오류 ${problemCount}건:` : '콘솔 오류: 없음',
    ...problems.map((problem) => `- ${problem}`),
  ].join('\n');
}

function isShown(guest: WebContents | undefined, url: string): boolean {
  return guest?.isDestroyed() === false && guest.getURL() === url && !guest.isLoading();
}

function keepLocal(guest: WebContents, mayOpen: (url: string) => boolean): void {
  guest.setWindowOpenHandler(({ url }) => {
    if (mayOpen(url)) void guest.loadURL(url).catch(() => {});
    return { action: 'deny' };
  });
  guest.on('will-navigate', (details) => {
    if (!mayOpen(details.url)) details.preventDefault();
  });
  guest.on('will-redirect', (details) => {
    if (!isLocalPreviewUrl(details.url)) details.preventDefault();
  });
}
