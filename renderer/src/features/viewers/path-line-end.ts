import { createContext } from 'react';

/** The end of the path line above a document, where its viewer says what belongs to the whole of it. */
export const PathLineEnd = createContext<HTMLElement | null>(null);
