/*
 * Keeps a canvas in memory and hands it out in the shape that the sync code is served. The
 * documents given to the constructor and to saves are stamped with block ids before they become
 * the content, and a save raises the revision only if the stamped result differs. Versions are
 * snapshots counted from 1.
 */
import { Fragment, type Node } from '@tiptap/pm/model';
import type { SaveId } from '#shared/service-api/canvases.ts';
import { nodeIdTypes, readNodeId } from '../../model/node-ids.ts';
import type { Served } from '../canvas-sync.ts';

/** Stands in for the service: gives each block an id, and stores the canvas with its versions. */
export class StoredCanvas {
  content: Node;
  revision = 1;
  readonly versions: Node[] = [];
  readonly #saves = new Map<string, SaveId>();
  readonly #tellsSaves: boolean;
  #lastId = 0;

  /** `tellsSaves`: whether the canvas comes with the ids of the latest saves. Not all services do that. */
  constructor(content: Node, { tellsSaves = true } = {}) {
    this.#tellsSaves = tellsSaves;
    this.content = this.#stamp(content);
    this.keepVersion();
  }

  get served(): Served {
    return {
      content: this.content,
      revision: this.revision,
      current_version: this.versions.length,
      latest_saves: this.#tellsSaves ? [...this.#saves.values()] : undefined,
    };
  }

  save(content: Node, id?: SaveId): void {
    // Noted before the comparison below, so that a save without changes is still reported. A later
    // save by the same editor replaces the earlier one.
    if (id) this.#saves.set(id.editor, id);
    const stamped = this.#stamp(content);
    if (stamped.eq(this.content)) return;
    this.content = stamped;
    this.revision += 1;
  }

  keepVersion(): void {
    if (!this.versions.at(-1)?.eq(this.content)) this.versions.push(this.content);
  }

  restore(version: number): void {
    // With versions [A] and content B, restoring 1 leads to [A, B, A]: B is kept first, and the
    // restored content is then added without a comparison.
    this.keepVersion();
    this.save(this.versions[version - 1] as Node);
    this.versions.push(this.content);
  }

  #stamp(content: Node): Node {
    const known = new Set<number>();
    const stamp = (node: Node): Node => {
      if (node.isText) return node;
      const children = node.children.map(stamp);
      const id = readNodeId(node);
      // If a block was copied with its id, the first one reached keeps it. Children are stamped
      // before their parent.
      const isOwn = id !== null && !known.has(id);
      if (isOwn) known.add(id);
      const attrs = nodeIdTypes.includes(node.type.name)
        ? { ...node.attrs, canvasNid: isOwn ? id : ++this.#lastId }
        : node.attrs;
      return node.type.create(attrs, Fragment.from(children), node.marks);
    };
    // The counter must pass the ids in the whole document first, or a new id could equal one
    // further down.
    content.descendants((node) => {
      this.#lastId = Math.max(this.#lastId, readNodeId(node) ?? 0);
    });
    return stamp(content);
  }
}
