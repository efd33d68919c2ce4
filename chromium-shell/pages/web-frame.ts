/** The main frame of a page, as the sender of messages. */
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
