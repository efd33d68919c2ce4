/**
 * Who may work in the application: somebody signed in, with a confirmed address and nothing left to answer. The
 * sign-in decides it; whatever leads to a folder asks here.
 */
export class Admission {
  /** Undefined while nobody may. */
  userId: number | undefined;

  get isGranted(): boolean {
    return this.userId !== undefined;
  }
}
