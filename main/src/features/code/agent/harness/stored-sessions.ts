import {
  isInvalidRequestError,
  isSessionNotFoundError,
  type OpenCodeClient,
  type PermissionSource,
  type SessionMessageInfo,
} from '@opencode/client';
import type { ChangedFile, SessionSummary } from '#shared/ipc/namespaces/code.ts';
import type { ToolInput } from '../guard/folder-guard.ts';
import { changesInMessages } from './transcript.ts';

const MOST_SESSIONS = 100;
const PAGE_SIZE = 200;
const MOST_PAGES = 10;

/** Reads the sessions that the agent server has stored. */
export class StoredSessions {
  readonly #client: OpenCodeClient;

  constructor(client: OpenCodeClient) {
    this.#client = client;
  }

  /** Whether the session exists, and in this very folder. */
  async has(sessionID: string, directory: string): Promise<boolean> {
    try {
      const { location } = await this.#client.session.get({ sessionID });
      return location.directory === directory;
    } catch (error) {
      if (isSessionNotFoundError(error) || isInvalidRequestError(error)) return false;
      throw error;
    }
  }

  /** The folder's sessions that have a title, the latest first. */
  async list(directory: string): Promise<SessionSummary[]> {
    const { data } = await this.#client.session.list({ limit: MOST_SESSIONS });
    return data
      .filter(({ location, title }) => location.directory === directory && title)
      .map(({ id, title = '', time }) => ({ id, title, updatedAt: time.updated }))
      .sort((one, other) => other.updatedAt - one.updatedAt);
  }

  /** The session's messages, oldest first. Of a very long session, only the latest. */
  async messages(sessionID: string): Promise<SessionMessageInfo[]> {
    const messages: SessionMessageInfo[] = [];
    let cursor: string | undefined;
    for (let page = 0; page < MOST_PAGES; page++) {
      const answer = await this.#client.message.list({ sessionID, limit: PAGE_SIZE, cursor });
      messages.push(...answer.data);
      cursor = answer.cursor.next ?? undefined;
      if (answer.data.length < PAGE_SIZE || !cursor) break;
    }
    return messages.reverse();
  }

  async latestMessage(sessionID: string): Promise<SessionMessageInfo | undefined> {
    const { data } = await this.#client.message.list({ sessionID, limit: 1 });
    return data[0];
  }

  /** What the session has changed with the agent's tools for files. Changes made by commands are missing. */
  async changedFiles(sessionID: string): Promise<ChangedFile[]> {
    return changesInMessages(await this.messages(sessionID));
  }

  /** What the agent gave to a tool. */
  async inputOf(sessionID: string, source: PermissionSource | undefined): Promise<ToolInput> {
    if (!source) throw new Error('A request without a tool');
    const message = await this.#client.session.message.get({ sessionID, messageID: source.messageID });
    const parts = message.type === 'assistant' ? message.content : [];
    const call = parts.filter((part) => part.type === 'tool').find(({ id }) => id === source.id);
    // It is text only until the agent has finished writing it.
    if (!call || typeof call.state.input === 'string')
      throw new Error('A request without the input of its tool');
    return call.state.input;
  }
}
