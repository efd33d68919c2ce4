/** Where a word processor says which list and which level a paragraph belongs to. */
const PLACE = /mso-list:\s*(\w+)\s+level(\d+)/i;
const NUMBER = /^\(?(\d+|[a-z]+)[.)]/i;

/**
 * Some word processors copy lists as paragraphs that begin with a bullet or number. This turns them into lists again.
 */
export function readWordLists(container: ParentNode): void {
  /** The lists that contain the previous item, the outermost first. */
  let open: { list: HTMLElement; level: number; name: string }[] = [];
  let last: Element | null = null;
  for (const paragraph of container.querySelectorAll('p[style*="mso-list"]')) {
    const [, name = '', level = ''] = PLACE.exec(paragraph.getAttribute('style') ?? '') ?? [];
    const sign = paragraph.querySelector('[style*="mso-list:Ignore" i], [style*="mso-list: Ignore" i]');
    if (!name || !sign) continue;
    const depth = Number(level);
    if (paragraph.previousElementSibling !== last) open = [];
    while (open.length > 0 && isOver(open.at(-1), depth, name)) open.pop();
    if ((open.at(-1)?.level ?? 0) < depth) {
      const list = listFor(sign.textContent?.trim() ?? '', paragraph.ownerDocument);
      const around = open.at(-1)?.list;
      if (around) around.lastElementChild?.append(list);
      else {
        paragraph.before(list);
        last = list;
      }
      open.push({ list, level: depth, name });
    }
    sign.remove();
    const item = paragraph.ownerDocument.createElement('li');
    open.at(-1)?.list.append(item);
    item.append(paragraph);
  }
}

/** Whether the list ends before an item of this depth in the list of this name. */
function isOver(
  list: { level: number; name: string } | undefined,
  depth: number,
  name: string,
): boolean | undefined {
  return list && (list.level > depth || (list.level === depth && list.name !== name));
}

function listFor(sign: string, document: Document): HTMLElement {
  const [, number] = NUMBER.exec(sign) ?? [];
  // A single letter may also be a bullet of a symbol font.
  const list = document.createElement(number && sign.length > 1 ? 'ol' : 'ul');
  if (Number(number) > 1) list.setAttribute('start', `${Number(number)}`);
  return list;
}
