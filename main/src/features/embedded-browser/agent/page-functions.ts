/**
 * Functions that run in the page, with the element as `this`. They are strings, because the build may rewrite
 * functions so that they call helpers of their module, which the page doesn't have.
 */

/** Returns whether the option exists and could be selected. */
export const CHOOSE_OPTION = `function (text) {
  const option = [...this.options].find(({ label, value }) => label.trim() === text || value === text);
  if (!option || option.disabled || this.matches(':disabled')) return false;
  this.value = option.value;
  this.dispatchEvent(new Event('input', { bubbles: true }));
  this.dispatchEvent(new Event('change', { bubbles: true }));
  return true;
}`;

/** Returns whether the element has accepted the text. */
export const SET_TEXT = `function (text) {
  if (this.isContentEditable) {
    this.focus();
    getSelection().selectAllChildren(this);
    if (document.execCommand('insertText', false, text)) return true;
    this.textContent = text;
    this.dispatchEvent(new Event('input', { bubbles: true }));
    return true;
  }
  const type = [HTMLTextAreaElement, HTMLInputElement].find((each) => this instanceof each);
  const isPressed = /^(button|submit|reset|image|checkbox|radio|file|hidden)$/.test(this.type);
  if (!type || isPressed || this.readOnly || this.matches(':disabled')) return false;
  // Page frameworks override the property on the element and ignore changes made through their own setter.
  const { get, set } = Object.getOwnPropertyDescriptor(type.prototype, 'value');
  const previous = get.call(this);
  set.call(this, text);
  // Date and number fields only accept their own format, and discard or change other text.
  const compared = (value) => value.replace(/\\s/g, '').toLowerCase();
  if (compared(get.call(this)) !== compared(text)) {
    set.call(this, previous);
    return false;
  }
  this.focus();
  this.dispatchEvent(new Event('input', { bubbles: true }));
  this.dispatchEvent(new Event('change', { bubbles: true }));
  return true;
}`;

/** Hides or shows the element by an animation, which keeps the focus and ends even if the call fails. */
export const SET_UNSEEN = `function (isUnseen) {
  const id = 'unseen';
  for (const animation of this.getAnimations()) if (animation.id === id) animation.cancel();
  if (isUnseen) this.animate({ opacity: [0, 0] }, { id, duration: 10000 });
}`;

/**
 * Returns whether a click on `clicked`, the topmost node at a point, is one on the element, and not on a button within it
 * or around it.
 */
export const IS_REACHED_AT = `function (clicked) {
  for (let node = clicked; node; node = node.assignedSlot ?? node.parentNode ?? node.host) {
    if (node === this || node.control === this) return true;
    if (node.nodeType === Node.ELEMENT_NODE && node.matches('a, button, input, select, textarea, summary, [role=button]'))
      return node.localName === 'select' && node.contains(this);
  }
  return false;
}`;

/** Returns an object that tells whether the next press of the mouse button arrives at the element. */
export const WATCH_PRESS = `function () {
  const press = { hasArrived: false };
  const isReachedAt = ${IS_REACHED_AT};
  const notice = (event) => { press.hasArrived = isReachedAt.call(this, event.composedPath()[0]); };
  this.getRootNode().addEventListener('pointerdown', notice, { capture: true, once: true });
  return press;
}`;

/** The focused element, also within shadow roots and frames. */
export const FOCUSED_ELEMENT = `(() => {
  // Images and forms of the page can hide the property of the document by their names.
  let element = Object.getOwnPropertyDescriptor(Document.prototype, 'activeElement').get.call(document);
  for (let inner = element; inner; inner = (inner.shadowRoot ?? inner.contentDocument)?.activeElement)
    element = inner;
  return element;
})()`;
