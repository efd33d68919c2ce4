export interface ToolCall {
  id: string;
  name: string;
  input: Record<string, unknown>;
}

export interface ToolResult {
  text: string;
  /** Why it could not be done; `permission.rejected` when the user did not want it. */
  error?: string;
}

/** Some calls that were made at once, with what came of them. */
export interface Round {
  calls: ToolCall[];
  results: ToolResult[];
}

/** What a person said, and what has been done about it so far. */
export interface Turn {
  prompt: string;
  rounds: Round[];
}

/** A call of the model, whichever form it came in. */
export interface ModelCall {
  model: string;
  /** What the agent was told beforehand. */
  instructions: string;
  /** Without tools it is asked for no more than a title. */
  hasTools: boolean;
  turns: Turn[];
}

/** What a message of either form holds, one after the other. */
export type Entry =
  | { kind: 'prompt'; text: string }
  | { kind: 'call'; call: ToolCall }
  | { kind: 'result'; id: string; text: string };

export function turnsOf(entries: readonly Entry[]): Turn[] {
  const turns: Turn[] = [];
  let waiting = new Map<string, { round: Round; at: number }>();
  for (const entry of entries) {
    const turn = turns.at(-1);
    if (entry.kind === 'prompt') {
      // With a file the agent server also hands on what its folder says to agents. That is no wish.
      if (!entry.text.startsWith('Instructions from: ')) turns.push({ prompt: entry.text, rounds: [] });
    } else if (entry.kind === 'result') {
      const place = waiting.get(entry.id);
      if (place) place.round.results[place.at] = toolResult(entry.text);
    } else if (turn) {
      let round = turn.rounds.at(-1);
      // The first call after results begins the next round.
      if (!round || round.results.length > 0) {
        round = { calls: [], results: [] };
        turn.rounds.push(round);
        waiting = new Map();
      }
      waiting.set(entry.call.id, { round, at: round.calls.push(entry.call) - 1 });
    }
  }
  return turns;
}

/** A failure comes as a record in place of the output. */
function toolResult(text: string): ToolResult {
  if (!text.startsWith('{"error":')) return { text };
  try {
    const { error } = JSON.parse(text);
    return { text: String(error.message), error: String(error.type) };
  } catch {
    return { text };
  }
}
