import { getDefaultStore } from 'jotai';

/**
 * The values of which a page has one: what is open, what it knows of its project, whom it talks to. They are
 * read, written and followed outside of components, too. What belongs to one document or one canvas stands
 * with that.
 *
 * A write tells its followers before the writer goes on, but only a write of its own does: inside a write
 * atom they hear at its end. So whatever writes several values is a plain function.
 */
export const pageStore = getDefaultStore();
