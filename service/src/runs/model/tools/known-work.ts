import type { Artifact } from '#shared/service-api/artifacts.ts';
import type { RunEvent } from '#shared/service-api/runs.ts';
import { fromMarkdown } from '../../../answers/answer-text.ts';
import type { Said, Turn } from '../../turn.ts';
import { asMaterial } from '../prompt/material.ts';
import type { ShownPassages } from '../prompt/shown-passages.ts';

/** Yields what the client is told, and answers what the model is told. */
export type Work = AsyncGenerator<RunEvent, string>;

/** Has done what the service knows to do without a model: what that shows goes to the client, what it says to the model. */
export class KnownWork {
  readonly #turn: Turn;
  readonly #passages: ShownPassages;
  /** By the references of citations, the ids under which the model knows their passages. */
  readonly #ids = new Map<string, string>();
  #artifacts: Artifact[] = [];
  #count = 0;

  constructor(turn: Turn, passages: ShownPassages) {
    this.#turn = turn;
    this.#passages = passages;
  }

  /**
   * What makes a file or a canvas takes the turn that it is given. A task has one of each, which it finds again when its run
   * begins anew.
   */
  async *run(begin: (turn: Turn) => AsyncGenerator<Said, unknown>): Work {
    const count = this.#count++;
    const { taskId } = this.#turn;
    const ownTurn = { ...this.#turn, taskId: count === 0 ? taskId : `${taskId}-${count}` };
    let said = '';
    for await (const event of begin(ownTurn)) {
      if (typeof event === 'string') said += event;
      else if (event.type === 'citations') {
        for (const citation of event.search_results)
          this.#ids.set(citation.ref_id, this.#passages.add(citation));
      } else if (event.type === 'artifacts') {
        // An answer has one list of them, with the latest version of each.
        const made = new Set(event.artifacts.map(({ root_artifact_id: root }) => root));
        const others = this.#artifacts.filter(({ root_artifact_id: root }) => !made.has(root));
        this.#artifacts = [...others, ...event.artifacts];
        yield { ...event, artifacts: this.#artifacts };
      } else if (event.type === 'activity') yield { ...event, id: `${event.id}-${count}` };
      // What rules would ask back is for the model to answer or to ask.
      else if (event.type !== 'ask_user') yield event;
    }
    const text = fromMarkdown(said).replace(
      /\[\d+\]\(cite:([^)]+)\)/g,
      (_, reference) => `[${this.#ids.get(reference)}]`,
    );
    // Quotations of documents and tables are among it.
    return asMaterial('Torvan', text);
  }
}
