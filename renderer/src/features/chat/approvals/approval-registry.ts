import { atom } from 'jotai';
import type { ReactNode } from 'react';
import { viewingChatIdAtom } from '#renderer/features/layout/viewing-chat.ts';
import { pageStore } from '#renderer/shared/page-store.ts';
import { areaLog } from '#shared/log/area-log.ts';

const log = areaLog('CHAT');

export interface ApprovalDetail {
  label: string;
  value: string;
  /** Whether line breaks are kept. */
  wrap?: boolean;
  /** Whether the value is shown in a monospaced font. Default: true. */
  mono?: boolean;
  /** Whether the value is shown only on demand. */
  collapsed?: boolean;
}

export interface ApprovalOption {
  id: string;
  label: string;
  tone: 'primary' | 'default' | 'danger';
}

/** A request for something that a tool may do only with the user's consent. */
export interface ApprovalRequest {
  /** Unique within its source. */
  id: string;
  source: string;
  conversationId: string;
  /** "host", "write", "login", "file", "upload", "resume", "computer-start", "computer-permission" and others. */
  kind: string;
  title: string;
  description?: string;
  details?: readonly ApprovalDetail[];
  content?: ReactNode;
  options: readonly ApprovalOption[];
  createdAt: number;
}

type ApprovalDecider = (approvalId: string, optionId: string) => unknown;

const keyOf = ({ source, id }: Pick<ApprovalRequest, 'source' | 'id'>) => `${source}:${id}`;
/** Requests that were decided, but not yet removed by their source. */
const answered = new Set<string>();

const requestsAtom = atom<ReadonlyMap<string, readonly ApprovalRequest[]>>(new Map());
const deciders = new Map<string, ApprovalDecider>();

/** The requests that wait in the conversation on view, the oldest first. */
export const viewedApprovalsAtom = atom((get) => {
  const id = get(viewingChatIdAtom);
  return [...get(requestsAtom).values()]
    .flat()
    .filter(({ conversationId }) => conversationId === id)
    .sort((one, other) => one.createdAt - other.createdAt);
});

/** Set to move the focus to the requests of a conversation. */
export const approvalFocusRequestAtom = atom<{ conversationId: string } | null>(null);

/** Replaces all requests of a source. */
export function setApprovalSourceItems(source: string, requests: readonly ApprovalRequest[]): void {
  const waiting = new Set(requests.map(keyOf));
  // A request that its source has removed may be asked again.
  for (const key of answered) if (key.startsWith(`${source}:`) && !waiting.has(key)) answered.delete(key);
  pageStore.set(requestsAtom, (sources) => new Map(sources).set(source, requests));
}

export function registerApprovalDecider(source: string, decide: ApprovalDecider): () => void {
  deciders.set(source, decide);
  return () => {
    if (deciders.get(source) === decide) deciders.delete(source);
  };
}

/** Passes a decision to the request's source, only once. If that fails, the user can decide again. */
export async function answerApproval(request: ApprovalRequest, optionId: string): Promise<void> {
  const { source, id } = request;
  const key = keyOf(request);
  if (answered.has(key)) return;
  answered.add(key);
  try {
    const decide = deciders.get(source);
    if (!decide) throw new Error(`Nobody decides for "${source}"`);
    await decide(id, optionId);
  } catch (error) {
    log.error('승인 응답 전달 실패', error);
    answered.delete(key);
  }
}
