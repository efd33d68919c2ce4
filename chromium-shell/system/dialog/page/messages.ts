import type { DialogAnswer, DialogQuestion } from '../dialog-question.ts';

/** Messages between the page of a dialog and the process that has opened it. */
export interface DialogMessages {
  start: [asked: null, Start];
  /** A path typed by the user, relative to the folder. */
  read: [asked: { folder: string; path: string }, FolderContent | Problem];
  createFolder: [asked: { folder: string; name: string }, FolderContent | Problem];
  answer: [answer: DialogAnswer, null];
}

export interface AskedQuestion {
  question: DialogQuestion;
  language: string;
  applicationName: string;
}

export interface Start extends AskedQuestion {
  places: Place[];
  content: FolderContent;
  /** Suggested for a new file. */
  fileName: string;
}

export interface Place {
  name: 'home' | 'desktop' | 'documents' | 'downloads' | 'computer';
  path: string;
}

export interface FolderEntry {
  name: string;
  path: string;
  isFolder: boolean;
}

export interface FolderContent {
  folder: string;
  /** Folders first. */
  entries: FolderEntry[];
  /** Set if the path was a file in this folder. */
  file?: string;
}

export interface Problem {
  problem: 'missing' | 'forbidden' | 'exists' | 'other';
}
