/** A page's top document, as the sender of a message. */
export class WebFrame {
  readonly url: string;
  readonly parent = null;
  readonly top = this;

  constructor(url: string) {
    this.url = url;
  }

  get origin(): string {
    const url = URL.parse(this.url);
    return url ? `${url.protocol}//${url.host}` : 'null';
  }
}
