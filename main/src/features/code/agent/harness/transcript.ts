import type { TranscriptItem } from '#shared/code/events.ts';
import type { ChangedFile } from '#shared/ipc/namespaces/code.ts';
import { summaryOf } from './agent-events.ts';

/** A message as the agent server stores it, with only the fields that are read here. */
export interface StoredMessage {
  id: string;
  type: string;
  text?: string;
  outcome?: string;
  content?: StoredPart[];
}

interface StoredPart {
  type: string;
  text?: string;
  id?: string;
  name?: string;
  state?: {
    status: string;
    input?: Record<string, unknown>;
    content?: { text?: string }[];
    error?: unknown;
    metadata?: { files?: { file: string; patch: string }[] };
  };
}

/**
 * Turns a session's messages, oldest first, into what pages show. Unless the session is active, a tool call without a
 * result has failed.
 */
export function historyToTranscript(messages: readonly StoredMessage[], isActive: boolean): TranscriptItem[] {
  return messages.flatMap((message): TranscriptItem[] => {
    const { type, text, outcome, content = [] } = message;
    if (type === 'user') return text ? [{ type: 'user', text }] : [];
    if (type === 'assistant') return content.flatMap((part) => itemsOf(part, isActive));
    if (type === 'idle' && (outcome === 'interrupted' || outcome === 'failed'))
      return [{ type: 'turn_ended', reason: outcome }];
    return [];
  });
}

function itemsOf({ type, text, id = '', name = '', state }: StoredPart, isActive: boolean): TranscriptItem[] {
  if (type === 'text') return text ? [{ type: 'assistant', text }] : [];
  if (type !== 'tool') return [];
  const isPending = isActive && state?.status !== 'completed' && state?.status !== 'error';
  return [
    {
      type: 'tool',
      toolCallId: id,
      name,
      input: state?.input,
      ok: state?.status === 'completed',
      summary: summaryOf(state ?? {}),
      ...(isPending && { pending: true }),
    },
  ];
}

/** The patches of all edits, joined for each file in the order in which they were made. */
export function changesInMessages(messages: readonly StoredMessage[]): ChangedFile[] {
  const parts = messages.flatMap(({ content = [] }) => content);
  const patches = parts.flatMap(({ name, state }): ChangedFile[] => {
    if (state?.status !== 'completed') return [];
    if (name === 'write') return [patchOfWritten(String(state.input?.path), String(state.input?.content))];
    return (state.metadata?.files ?? []).map(({ file, patch }) => ({ path: file, patch }));
  });
  return [...Map.groupBy(patches, ({ path }) => path)].map(([path, all]) => ({
    path,
    patch: all.map(({ patch }) => patch).join('\n'),
  }));
}

function patchOfWritten(path: string, content: string): ChangedFile {
  const lines = content.replace(/\n$/, '').split('\n');
  const added = lines.map((line) => `+${line}`).join('\n');
  return { path, patch: `--- /dev/null\n+++ ${path}\n@@ -0,0 +1,${lines.length} @@\n${added}\n` };
}
