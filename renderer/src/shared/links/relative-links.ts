import { createContext } from 'react';

/** Opens what a relative link of the shown document leads to, such as "../prices.md". */
export const OpenRelativeLink = createContext<((address: string) => void) | undefined>(undefined);

export function isRelativeLink(address: string): boolean {
  return address !== '' && !/^(?:[a-z][a-z\d+.-]*:|\/\/|\\\\|#)/i.test(address);
}
