/*
 * Holds one shared on-off flag as a jotai atom, false at first.
 */
import { atom } from 'jotai';

export const isSettingsOpenAtom = atom(false);
