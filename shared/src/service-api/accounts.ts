import { z } from 'zod';

export const TeamRole = z.enum(['owner', 'admin', 'member']);
export type TeamRole = z.infer<typeof TeamRole>;

export const User = z.object({
  id: z.number().int(),
  email: z.string(),
  username: z.string(),
  is_email_verified: z.boolean(),
  team_plan: z.object({ team_id: z.number().int(), my_role: TeamRole }).optional(),
  /**
   * The password is a temporary one. Until a new one of this length is set, the service refuses all else.
   */
  must_change_password: z.object({ min: z.number().int(), max: z.number().int() }).optional(),
});
export type User = z.infer<typeof User>;

export const Language = z.enum(['ko', 'en']);

export const LoginRequest = z.object({ email: z.string().trim(), password: z.string() });
export type LoginRequest = z.infer<typeof LoginRequest>;

/** Also the answer after changing the profile. */
export const UserAnswer = z.object({ user: User });
export type UserAnswer = z.infer<typeof UserAnswer>;

export const UpdateUserRequest = z.object({ username: z.string().trim().min(1) });
export type UpdateUserRequest = z.infer<typeof UpdateUserRequest>;

/** Sets the new password of an account whose current one is temporary. Answers with a `UserAnswer`. */
export const ChangePasswordRequest = z.object({ password: z.string() });
export type ChangePasswordRequest = z.infer<typeof ChangePasswordRequest>;

/** Returned unchanged in the link that completes a sign-in, so that the client can verify it. */
export const SignInState = z.string().regex(/^[\w-]{1,128}$/);

export const GoogleLoginAnswer = z.object({ authorization_url: z.url() });
export type GoogleLoginAnswer = z.infer<typeof GoogleLoginAnswer>;

export const Password = z.string().min(8);

export const SignUpRequest = z.object({
  receiver_email: z.email(),
  password: Password,
  username: z.string().optional(),
  language: Language,
});
export type SignUpRequest = z.infer<typeof SignUpRequest>;

export const ResendVerificationRequest = z.object({ receiver_email: z.email(), language: Language });
export type ResendVerificationRequest = z.infer<typeof ResendVerificationRequest>;

export const ResetPasswordRequest = z.object({
  email: z.email(),
  language: Language,
  redirect_url: z.literal('reset-password'),
});
export type ResetPasswordRequest = z.infer<typeof ResetPasswordRequest>;
