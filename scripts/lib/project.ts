import { join } from 'node:path';
import { fileURLToPath } from 'node:url';

export const projectRoot = fileURLToPath(new URL('../..', import.meta.url));

/** The pages as developers build them, `gallery.html` among them. */
export const developmentPagesFolder = join(projectRoot, 'out/development-pages');
