// The document of the tests has no layout, so what tells of one has nothing to say.
globalThis.ResizeObserver ??= class {
  observe() {}
  unobserve() {}
  disconnect() {}
};
globalThis.IntersectionObserver ??= class {
  observe() {}
  unobserve() {}
  disconnect() {}
} as never;
Element.prototype.scrollIntoView ??= () => {};
Element.prototype.scrollTo ??= () => {};
// It hides what is a popover, and knows no way to show it.
HTMLElement.prototype.showPopover ??= function (this: HTMLElement) {
  this.removeAttribute('popover');
};
Element.prototype.checkVisibility ??= () => true;
Range.prototype.getClientRects ??= () => document.createElement('i').getClientRects();
Range.prototype.getBoundingClientRect ??= () => new DOMRect();
globalThis.ClipboardEvent ??= Event as never;

// Tests need not wait for movements.
globalThis.matchMedia ??= (media) =>
  Object.assign(new EventTarget(), { media, matches: true }) as MediaQueryList;
