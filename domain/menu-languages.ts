/** The languages that a restaurant may offer its menu in. It is written in Spanish. */

export const menuLanguages: Record<string, { name: string; flag: string }> = {
  es: { name: 'Español', flag: '🇪🇸' },
  en: { name: 'English', flag: '🇬🇧' },
  fr: { name: 'Français', flag: '🇫🇷' },
  de: { name: 'Deutsch', flag: '🇩🇪' },
  it: { name: 'Italiano', flag: '🇮🇹' },
  pt: { name: 'Português', flag: '🇵🇹' },
  ca: { name: 'Català', flag: '🇪🇸' },
  eu: { name: 'Euskera', flag: '🇪🇸' },
  zh: { name: '中文', flag: '🇨🇳' },
  ja: { name: '日本語', flag: '🇯🇵' },
  ru: { name: 'Русский', flag: '🇷🇺' },
  ko: { name: '한국어', flag: '🇰🇷' },
  ar: { name: 'العربية', flag: '🇸🇦' },
  nl: { name: 'Nederlands', flag: '🇳🇱' },
  pl: { name: 'Polski', flag: '🇵🇱' },
}

/** Spanish is always among them, and their order is the one in which they were chosen. */
export function withLanguage(chosen: string[], code: string, isOn: boolean) {
  const others = chosen.filter(one => one !== code)
  const next = isOn ? (chosen.includes(code) ? chosen : [...chosen, code]) : others
  return next.includes('es') ? next : ['es', ...next]
}
