import { openFolderOfWindow } from './folder-of-window.ts';

// Before anything is shown: without a folder that would be the way to a first one.
openFolderOfWindow();
