import styles from './tab-drag-image.module.css';

/** A tab's icon and its name, out of sight; whoever drags it takes it away again. */
export function createTabDragImage(icon: Element | null, label: string): HTMLElement {
  const image = document.createElement('div');
  image.className = styles.image ?? '';
  if (icon) image.append(icon.cloneNode(true));
  const name = document.createElement('span');
  name.textContent = label;
  image.append(name);
  document.body.append(image);
  return image;
}
