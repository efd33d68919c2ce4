import type { Attrs, Mark, Node } from '@tiptap/pm/model';
import { canvasSchema } from '../extensions.ts';

const { nodes, marks } = canvasSchema;
const TAGS =
  'p h1 h4 ul ol li blockquote pre code b a div span table tr td th br img hr section label input'.split(' ');
const TEXTS = ['a', 'Zwölf', '한글', '  two', 'end ', '👩‍👩‍👧', 'İ', '<&>"', '1', 'x y  z'];

/** Generates random documents from everything that the editor can contain. */
export class RandomDocument {
  #state: number;

  constructor(seed: number) {
    this.#state = seed;
  }

  doc(): Node {
    const blocks = this.#blocks(3);
    return canvasSchema.topNodeType.create(null, [...blocks, this.#paragraph(true)]);
  }

  markup(depth: number): string {
    return this.#list(4, () => {
      if (depth === 0 || this.#isSo(0.3)) return this.#pick([...TEXTS, '\n  ', '\n']).replace('<', '&lt;');
      const tag = this.#pick(TAGS);
      const attributes = this.#pick([
        '',
        ' data-nid="5"',
        ' colspan="3"',
        ' rowspan="2"',
        ' style="width: 30%"',
      ]);
      return `<${tag}${attributes}>${this.markup(depth - 1)}</${tag}>`;
    }).join('');
  }

  #blocks(depth: number): Node[] {
    return this.#list(4, () => this.#block(depth)).flat();
  }

  #block(depth: number): Node {
    const kinds = ['paragraph', 'paragraph', 'heading', 'codeBlock', 'horizontalRule'];
    if (depth > 0) kinds.push('blockquote', 'bulletList', 'orderedList', 'taskList', 'table');
    const kind = this.#pick(kinds);
    const inner = () => [this.#paragraph(), ...(this.#isSo(0.4) ? this.#blocks(depth - 1) : [])];
    switch (kind) {
      case 'heading':
        return this.#make(kind, { ...this.#id(), level: this.#pick([1, 2, 3]) }, this.#line());
      case 'codeBlock':
        return this.#make(kind, this.#id(), [
          canvasSchema.text(this.#pick(['if (a)\n  b\n', '\tc', '\n\nd'])),
        ]);
      case 'horizontalRule':
        return this.#make(kind, this.#id(), []);
      case 'blockquote':
        return this.#make(kind, this.#id(), inner());
      case 'bulletList':
      case 'orderedList':
        return this.#make(
          kind,
          null,
          this.#list(3, () => this.#make('listItem', this.#id(), inner())),
        );
      case 'taskList':
        return this.#make(
          kind,
          null,
          this.#list(3, () => this.#make('taskItem', { checked: this.#isSo(0.5) }, inner())),
        );
      case 'table':
        return this.#table();
      default:
        return this.#paragraph();
    }
  }

  #table(): Node {
    const columns = this.#pick([1, 2, 5]);
    const canvasColWidths = this.#isSo(0.5)
      ? [...Array(columns - 1).fill(1000), 10_000 - 1000 * (columns - 1)]
      : null;
    const cells = () =>
      Array.from({ length: columns }, () =>
        this.#make(
          this.#pick(['tableCell', 'tableHeader']),
          this.#cellAttributes(),
          this.#list(2, () => this.#paragraph()),
        ),
      );
    const rows = this.#list(3, () => this.#make('tableRow', null, cells()));
    return this.#make('table', { ...this.#id(), canvasColWidths }, rows);
  }

  #cellAttributes(): Record<string, unknown> {
    return {
      align: this.#pick([null, 'right']),
      canvasFirstColumnBackground: this.#pick([null, 'gray']),
      canvasHeaderBorderBottom: this.#pick([null, 'strong']),
      canvasCellStyle: this.#pick([
        null,
        { backgroundColor: '#ffee00' },
        { border: '1px solid #d1d5db', borderLeft: 'none' },
        { textDecoration: 'line-through', width: '30%' },
      ]),
    };
  }

  #paragraph(isFilled = false): Node {
    const line = this.#isSo(0.1) && !isFilled ? [] : this.#line();
    return this.#make('paragraph', this.#id(), line);
  }

  #line(): Node[] {
    return this.#list(3, () => {
      if (this.#isSo(0.1)) return this.#make('hardBreak', null, []);
      if (this.#isSo(0.1)) return this.#make('image', { src: 'https://a.example/b.png', alt: 'b' }, []);
      const kinds = this.#list(2, () => this.#pick(['bold', 'italic', 'strike', 'link'] as const));
      const attributes = { link: { href: 'https://a.example/?a=1&b=2' } } as Record<string, Attrs>;
      const ofText = kinds.reduce<readonly Mark[]>(
        (set, kind) => marks[kind]?.create(attributes[kind]).addToSet(set) ?? set,
        [],
      );
      return canvasSchema.text(this.#pick(TEXTS), ofText);
    });
  }

  #make(type: string, attributes: Record<string, unknown> | null, content: readonly Node[]): Node {
    return nodes[type]?.createChecked(attributes, [...content]) as Node;
  }

  #id(): Record<string, unknown> {
    return { canvasNid: this.#isSo(0.5) ? 1 + Math.floor(this.#next() * 30) : null };
  }

  #list<T>(most: number, make: () => T): T[] {
    return Array.from({ length: 1 + Math.floor(this.#next() * most) }, make);
  }

  #pick<T>(items: readonly T[]): T {
    return items[Math.floor(this.#next() * items.length)] as T;
  }

  #isSo(probability: number): boolean {
    return this.#next() < probability;
  }

  /** The same numbers for the same seed. */
  #next(): number {
    this.#state = (Math.imul(this.#state, 1_103_515_245) + 12_345) >>> 0;
    return (this.#state >>> 8) / 2 ** 24;
  }
}
