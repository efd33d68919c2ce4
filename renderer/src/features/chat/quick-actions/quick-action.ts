import { atom } from 'jotai';

/** A quick action in the language of the page. */
export interface QuickAction {
  id: number;
  title: string;
  description: string;
  category: string;
  /** SVG markup of the service, or nothing. */
  icon: string;
  prompt?: string;
  canvas: boolean;
}

/** What the questions of the chat are asked with, until it is cleared. */
export const selectedQuickActionAtom = atom<QuickAction | null>(null);
