/** How well a password guards an account, from 0 to 3. */
export const strengthOf = (password: string) =>
  [
    password.length >= 6,
    password.length >= 8 && /[A-Z]/.test(password) && /\d/.test(password),
    password.length >= 10 && /[^a-zA-Z\d]/.test(password),
  ].filter(Boolean).length
