import { atom } from 'jotai';

/** A quick action in the language of the page. */
export interface QuickAction {
  id: number;
  title: string;
  description: string;
  category: string;
  /** SVG markup from the service. May be empty. */
  icon: string;
  prompt?: string;
  canvas: boolean;
}

/** The quick action that applies to the next question. */
export const selectedQuickActionAtom = atom<QuickAction | null>(null);
