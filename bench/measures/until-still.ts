/** Runs in the page: until the viewer has put its document there, and nothing more comes. */
export function untilStill(): Promise<void> {
  return new Promise((resolve) => {
    const end = () => {
      changes.disconnect();
      resolve();
    };
    let timer = setTimeout(end, 500);
    const changes = new MutationObserver(() => {
      clearTimeout(timer);
      timer = setTimeout(end, 500);
    });
    const pane = document.querySelector('[data-workspace-pane="main"]') ?? document.body;
    changes.observe(pane, { subtree: true, childList: true });
  });
}
