import { build } from '../building/build.ts';

await build();
