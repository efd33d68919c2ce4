import type { DialogAnswer, DialogQuestion } from '../dialog-question.ts';

/** What the page of a dialog says to the process that has opened it, and what that answers. */
export interface DialogMessages {
  start: [asked: null, Start];
  /** A path as people write it, beginning in the folder. */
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
  /** That a new file may get. */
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
  /** The path led to this file in the folder. */
  file?: string;
}

export interface Problem {
  problem: 'missing' | 'forbidden' | 'exists' | 'other';
}
