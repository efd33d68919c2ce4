import type { StoredResponse } from '#shared/service-api/conversations.ts';
import type { Database } from '../storage/database.ts';
import type { FullDisk } from '../storage/full-disk.ts';

/** Pictures of a screen and whole pages are longer, and nobody reads them here. */
const MAX_LENGTH = 200_000;
/** Each piece is twice as long as the one before: whoever goes on reading wants it all. */
const FIRST_PIECE = 2000;

/** Keeps what tools answered as long as their conversation, in pieces, so that none has to be read as a whole. */
export class ResponseStore {
  readonly #database: Database;
  readonly #disk: FullDisk;

  constructor(database: Database, disk: FullDisk) {
    this.#database = database;
    this.#disk = disk;
  }

  /** Replaces what the call answered before. On a full disk the answer goes on without it. */
  keep(conversationId: number, callId: string, response: unknown): StoredResponse | undefined {
    const whole = JSON.stringify(response);
    const text = cutAt(whole, MAX_LENGTH);
    const { sql, transaction } = this.#database;
    try {
      transaction(() => {
        sql.run`delete from tool_responses where call_id = ${callId}`;
        for (const [i, piece] of splitIntoPieces(text).entries())
          sql.run`insert into tool_responses values (${callId}, ${i}, ${conversationId}, ${piece})`;
      });
    } catch (error) {
      if (!this.#disk.isReasonOf(error)) throw error;
      return undefined;
    }
    return { id: callId, length: text.length, ...(text.length < whole.length && { truncated: true }) };
  }

  piece(callId: string, piece: number): { conversation_id: number; text: string } | undefined {
    return this.#database.sql.get<{ conversation_id: number; text: string }>`
      select conversation_id, text from tool_responses where call_id = ${callId} and piece = ${piece}`;
  }
}

function splitIntoPieces(text: string): string[] {
  const pieces: string[] = [];
  for (let rest = text, length = FIRST_PIECE; rest; length *= 2) {
    const piece = cutAt(rest, length);
    pieces.push(piece);
    rest = rest.slice(piece.length);
  }
  return pieces;
}

/** Half a character could not be stored. */
function cutAt(text: string, length: number): string {
  const isWithinCharacter = text.length > length && /[\ud800-\udbff]/.test(text[length - 1] ?? '');
  return text.slice(0, isWithinCharacter ? length - 1 : length);
}
