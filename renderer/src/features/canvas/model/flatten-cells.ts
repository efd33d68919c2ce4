const BLOCKS = new Set(
  'ADDRESS ARTICLE ASIDE BLOCKQUOTE DD DIV DL DT FIGCAPTION FIGURE FOOTER H1 H2 H3 H4 H5 H6 HEADER HR LI MAIN NAV OL P PRE SECTION TABLE TBODY TD TFOOT TH THEAD TR UL'.split(
    ' ',
  ),
);

export function isBlock(node: globalThis.Node): boolean {
  return BLOCKS.has(node.nodeName);
}

/**
 * Turns all blocks in table cells into paragraphs, since cells can't contain others. The editor would move a list or a
 * heading out of its cell and split the table there.
 */
export function flattenCells(container: ParentNode): void {
  for (const cell of container.querySelectorAll('td, th')) {
    // The cells of a nested table have already become paragraphs of the outer cell.
    if (!container.contains(cell)) continue;
    const blocks = [...cell.querySelectorAll('*')].filter(isBlock);
    if (blocks.every((block) => block.nodeName === 'P' && block.parentNode === cell)) continue;
    cell.replaceChildren(...paragraphsOf(cell));
  }
}

function paragraphsOf(cell: Element): HTMLElement[] {
  const paragraphs: HTMLElement[] = [];
  let open: HTMLElement | null = null;

  const add = (node: globalThis.Node, block: Element, marks: readonly Element[]) => {
    if (!open) {
      open = cell.ownerDocument.createElement('p');
      const id = block.getAttribute('data-nid');
      if (id && block !== cell) open.setAttribute('data-nid', id);
      paragraphs.push(open);
    }
    open.append(marks.reduceRight<globalThis.Node>((inner, mark) => wrap(mark, inner), node));
  };

  const walk = (parent: Element, block: Element, marks: readonly Element[]) => {
    for (const child of [...parent.childNodes]) {
      if (child instanceof Element && isBlock(child)) {
        open = null;
        walk(child, child, marks);
        open = null;
      } else if (child instanceof Element && [...child.querySelectorAll('*')].some(isBlock)) {
        walk(child, block, [...marks, child]);
      } else if (block.nodeName === 'PRE') {
        for (const part of linesOf(child)) add(part, block, marks);
      } else if (open || child.textContent?.trim() || child instanceof Element) {
        add(child, block, marks);
      }
    }
  };

  walk(cell, cell, []);
  return paragraphs;
}

/** Keeps the line breaks of code that is no longer in a code block. */
function linesOf(node: globalThis.Node): globalThis.Node[] {
  const document = node.ownerDocument as Document;
  return (node.textContent ?? '')
    .replace(/\n$/, '')
    .split('\n')
    .flatMap((line, index) => [
      ...(index > 0 ? [document.createElement('br')] : []),
      document.createTextNode(line),
    ]);
}

function wrap(mark: Element, inner: globalThis.Node): globalThis.Node {
  const copy = mark.cloneNode();
  copy.appendChild(inner);
  return copy;
}
