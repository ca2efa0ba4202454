/** Codes of gift cards and campaigns: "RG-7K3M-Q9XD", "DTO-…" and "REG-…". */

/** As it is stored, however somebody has typed it: small, with blanks, without its hyphens. */
export function giftCodeOf(typed: string) {
  const signs = typed.toUpperCase().replace(/[^A-Z0-9]/g, '')
  const [, kind, ...parts] = /^(RG|DTO|REG)(.{4})(.{4})$/.exec(signs) ?? []
  return kind ? [kind, ...parts].join('-') : typed.trim().toUpperCase()
}
