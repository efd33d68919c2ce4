import i18next from 'i18next';
import type { FileTreeNode } from '#renderer/features/project/documents.ts';
import type { FileFailure } from '#shared/ipc/namespaces/doc-sync.ts';
import type { FileState } from './file-state.ts';

/** Why a file or folder can't be read, in a word. What has no text of its own is told by its code. */
export function describeFailure({ errorKey, errorParams }: FileFailure): string {
  const key = `fileStatus:${errorKey}`;
  return i18next.exists(key)
    ? i18next.t(key as 'fileStatus:Unknown', errorParams)
    : i18next.t('fileStatus:Unknown', { code: errorKey });
}

/** What there is to say of a file or folder before its document is ready, or because questions don't cover all of it. */
export function describeState(
  node: FileTreeNode,
  { status, remark, failure }: FileState = {},
): string | undefined {
  if (failure) return describeFailure(failure);
  if (node.reasonKey) {
    const errorParams = node.isDirectory ? undefined : node.reasonParams;
    return describeFailure({ errorKey: node.reasonKey, errorParams });
  }
  if (remark && (status === 'COMPLETED' || status === 'FAILED')) return describeFailure(remark);
  if (node.isDirectory || status === 'COMPLETED') return undefined;
  return i18next.t(status === 'FAILED' ? 'file:uploadFailed' : 'file:processing');
}

/** For a note beside a line in which a long name is cut off. */
export function withPath(path: string, news: string | undefined): string {
  return news ? `${path}\n${news}` : path;
}
