import { defineIpcContract, ipcMethod } from '../contract.ts';

export interface OgMetadata {
  title: string | null;
  description: string | null;
  image: string | null;
  url: string | null;
  publisher: string | null;
}

export const ogMetadata = defineIpcContract('ogMetadata', {
  fetchOgMetadata: ipcMethod<(url: string) => OgMetadata | null>(),
});
