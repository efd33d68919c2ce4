import type { DialogMessages } from './messages.ts';

/** Calls the process that has opened this dialog. */
export async function ask<Name extends keyof DialogMessages>(
  name: Name,
  content: DialogMessages[Name][0],
): Promise<DialogMessages[Name][1]> {
  const response = await fetch(`/${name}`, { method: 'POST', body: JSON.stringify(content) });
  return response.json();
}
