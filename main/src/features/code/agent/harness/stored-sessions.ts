import type { ChangedFile, SessionSummary } from '#shared/ipc/namespaces/code.ts';
import { pathOf, RequestError, type ServerApi } from './server-api.ts';
import { changesInMessages, type StoredMessage } from './transcript.ts';

const PAGE_SIZE = 200;
const MOST_PAGES = 10;

interface StoredSession {
  id: string;
  title?: string;
  location?: { directory: string };
  time?: { created?: number; updated?: number };
}

/** Reads the sessions that the agent server has stored. */
export class StoredSessions {
  readonly #api: ServerApi;

  constructor(api: ServerApi) {
    this.#api = api;
  }

  /** Whether the session exists, and in this very folder. */
  async has(sessionId: string, directory: string): Promise<boolean> {
    try {
      const { data } = await this.#api.request('GET', pathOf(sessionId));
      return data?.location?.directory === directory;
    } catch (error) {
      if (error instanceof RequestError && error.status < 500) return false;
      throw error;
    }
  }

  /** The folder's sessions that have a title, the latest first. */
  async list(directory: string): Promise<SessionSummary[]> {
    const { data } = await this.#api.request('GET', '/api/session?limit=100');
    return (data as StoredSession[])
      .filter(({ location, title }) => location?.directory === directory && title)
      .map(({ id, title = '', time }) => ({ id, title, updatedAt: time?.updated ?? time?.created ?? 0 }))
      .sort((one, other) => other.updatedAt - one.updatedAt);
  }

  /** The session's messages, oldest first. Of a very long session, only the latest. */
  async messages(sessionId: string): Promise<StoredMessage[]> {
    const messages: StoredMessage[] = [];
    let cursor: string | undefined;
    for (let page = 0; page < MOST_PAGES; page++) {
      const query = `limit=${PAGE_SIZE}${cursor ? `&cursor=${encodeURIComponent(cursor)}` : ''}`;
      const answer = await this.#api.request('GET', `${pathOf(sessionId, 'message')}?${query}`);
      messages.push(...answer.data);
      cursor = answer.cursor?.next;
      if (answer.data.length < PAGE_SIZE || !cursor) break;
    }
    return messages.reverse();
  }

  /** What the session has changed with the agent's tools for files. Changes made by commands are missing. */
  async changedFiles(sessionId: string): Promise<ChangedFile[]> {
    return changesInMessages(await this.messages(sessionId));
  }

  async inputOf(
    sessionId: string,
    messageId: string,
    callId: string,
  ): Promise<Record<string, string> | undefined> {
    const { data } = await this.#api.request('GET', pathOf(sessionId, 'message', messageId));
    const { content = [] }: StoredMessage = data;
    return content.find(({ id }) => id === callId)?.state?.input as Record<string, string> | undefined;
  }
}
