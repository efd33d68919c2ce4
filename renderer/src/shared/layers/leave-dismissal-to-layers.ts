const prevent = (event: Event): void => event.preventDefault();

/** For overlays of the component library: the page's own layer stack decides when they close. */
export const leaveDismissalToLayers = {
  onEscapeKeyDown: prevent,
  onPointerDownOutside: prevent,
  onFocusOutside: prevent,
  onInteractOutside: prevent,
};
