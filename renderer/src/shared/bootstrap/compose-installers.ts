/** Starts something and returns what ends it. */
type Installer = () => () => void;

/** Runs the installers in order. The remover ends them once, in reverse. */
export function composeInstallers(installers: readonly Installer[]): () => void {
  const stack = new DisposableStack();
  for (const install of installers) stack.defer(install());
  return () => stack.dispose();
}
