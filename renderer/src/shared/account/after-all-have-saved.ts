/** Leaving an account ends every window without asking, so all of them save first. Their user may still stay. */
export async function afterAllHaveSaved(leave: () => void): Promise<void> {
  const result = await window.torvan.window.prepareQuit();
  if (!result.ok || result.data !== false) leave();
}
