import type { ApprovalKind, CodeAgentEvent, TurnEnd } from '#shared/code/events.ts';

export interface ServerEvent {
  type: string;
  // biome-ignore lint/suspicious/noExplicitAny: The data depends on the type, and is checked where it is read.
  data: Record<string, any>;
}

const SUMMARY_LENGTH = 4000;
const ERROR_LENGTH = 500;

const approvalKinds: Record<string, ApprovalKind> = {
  shell: 'command',
  edit: 'file_write',
  webfetch: 'network',
  websearch: 'network',
  external_directory: 'outside_workspace',
};

const turnEnds: Record<string, TurnEnd> = {
  'session.execution.succeeded': 'completed',
  'session.execution.interrupted': 'interrupted',
  'session.execution.failed': 'failed',
};

/**
 * Translates the agent server's events into those for pages. Keeps the names of tools, because only the first event of
 * each call has one.
 */
export class AgentEvents {
  readonly #hostsForApproval: (action: string, resources: readonly string[]) => string[];
  readonly #toolNames = new Map<string, string>();

  constructor(hostsForApproval: (action: string, resources: readonly string[]) => string[]) {
    this.#hostsForApproval = hostsForApproval;
  }

  of({ type, data }: ServerEvent): CodeAgentEvent[] {
    switch (type) {
      case 'session.text.delta':
        return [{ type: 'message_delta', text: data.delta ?? '' }];
      case 'session.reasoning.delta':
        return [{ type: 'thinking_delta', text: data.delta ?? '' }];
      case 'session.step.started':
        return [{ type: 'step_started' }];
      case 'session.retry.scheduled':
        return [
          {
            type: 'retrying',
            attempt: data.attempt ?? 1,
            error: errorText(data.error),
            ...(typeof data.at === 'number' && { waitMs: Math.max(0, data.at - Date.now()) }),
          },
        ];
      case 'session.tool.input.started': {
        const name = data.name ?? '';
        this.#toolNames.set(data.id, name);
        return [{ type: 'tool_preparing', toolCallId: data.id, name }];
      }
      case 'session.tool.called': {
        const name = this.#toolNames.get(data.id) ?? '';
        const started = { type: 'tool_started', toolCallId: data.id, name, input: data.input } as const;
        if (name !== 'todowrite') return [started];
        const todos = data.input?.todos;
        return [started, { type: 'plan_updated', items: Array.isArray(todos) ? todos : [] }];
      }
      case 'session.tool.success':
      case 'session.tool.failed':
        return [
          {
            type: 'tool_finished',
            toolCallId: data.id,
            ok: type === 'session.tool.success',
            summary: summaryOf(data),
          },
        ];
      case 'permission.asked':
        return [this.#approvalOf(data)];
      case 'permission.replied':
        return [{ type: 'approval_resolved', requestId: data.requestID, decision: decisionOf(data.reply) }];
      case 'session.usage.updated': {
        const { input = 0, output = 0, cache } = data.tokens ?? {};
        const tokens = { input, output, cacheRead: cache?.read ?? 0, cacheWrite: cache?.write ?? 0 };
        return [{ type: 'usage', tokens, costUsd: data.cost ?? 0 }];
      }
      default: {
        const reason = turnEnds[type];
        if (!reason) return [];
        const error = reason === 'failed' && (data.error?.message || JSON.stringify(data));
        return [{ type: 'turn_ended', reason, ...(error && { error: error.slice(0, ERROR_LENGTH) }) }];
      }
    }
  }

  #approvalOf(data: ServerEvent['data']): CodeAgentEvent {
    const targets: string[] = data.resources ?? [];
    const files: { patch?: string }[] = data.metadata?.files ?? [];
    const patch = files.map((file) => file.patch ?? '').join('\n');
    const hosts = this.#hostsForApproval(data.action, targets);
    return {
      type: 'approval_requested',
      requestId: data.id,
      kind: approvalKinds[data.action] ?? 'other',
      targets,
      sessionPatterns: data.save ?? [],
      ...(patch && { patch }),
      ...(hosts.length > 0 && { hosts }),
    };
  }
}

/** What a tool printed, or why it failed. */
export function summaryOf({ content, error }: ServerEvent['data']): string {
  const texts = (content ?? []).flatMap(({ text }: { text?: string }) => text ?? []);
  return (texts.join('\n') || errorText(error)).slice(0, SUMMARY_LENGTH);
}

export function errorText(value: unknown): string {
  if (value === undefined || value === null) return '';
  if (typeof value !== 'object') return String(value);
  const { message } = value as { message?: unknown };
  return typeof message === 'string' && message ? message : JSON.stringify(value);
}

function decisionOf(reply: unknown): 'once' | 'session' | 'reject' {
  if (reply === 'always') return 'session';
  return reply === 'reject' ? 'reject' : 'once';
}
