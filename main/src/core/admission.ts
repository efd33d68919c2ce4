/**
 * The user who may open folders: signed in, with a verified address and the survey answered. Sign-in sets it;
 * everything that opens a folder checks it.
 */
export class Admission {
  /** Undefined while nobody is signed in or steps of the sign-in are missing. */
  userId: number | undefined;

  get isGranted(): boolean {
    return this.userId !== undefined;
  }
}
