// What a new password must satisfy. The change-password screen lists the rules in this order.

export interface PasswordRule {
  readonly label: string;
  /** Takes the password exactly as typed. */
  readonly test: (password: string) => boolean;
}

export const PASSWORD_RULES: readonly PasswordRule[] = [
  { label: 'At least 8 characters', test: (password) => password.length >= 8 },
  { label: 'At least one uppercase letter', test: (password) => /\p{Lu}/u.test(password) },
  { label: 'At least one lowercase letter', test: (password) => /\p{Ll}/u.test(password) },
  {
    label: 'At least one number or special character',
    test: (password) => /[\p{Nd}\p{P}\p{S}]/u.test(password),
  },
];
