/** Where long words break. */
import { expect, test } from 'vitest'
import { syllablesOf } from './syllables.ts'

// Each row pairs a word with its syllables joined by hyphens. "ACEITUNAS" and "AGRIDULCE" pin the
// rule that a first letter is not split off: their second syllable would start at place 1.
test.each([
  ['HAMBURGUESA', 'HAM-BUR-GUE-SA'],
  ['LANGOSTINOS', 'LAN-GOS-TI-NOS'],
  ['MANTEQUILLA', 'MAN-TE-QUI-LLA'],
  ['PIMENTÓN', 'PI-MEN-TÓN'],
  ['EMPANADILLAS', 'EM-PA-NA-DI-LLAS'],
  ['ALCACHOFAS', 'AL-CA-CHO-FAS'],
  ['CHOCOLATE', 'CHO-CO-LA-TE'],
  ['ESPÁRRAGOS', 'ES-PÁ-RRA-GOS'],
  ['REFRESCO', 'RE-FRES-CO'],
  ['ACEITUNAS', 'ACEI-TU-NAS'],
  ['AGRIDULCE', 'AGRI-DUL-CE'],
  ['frambuesas', 'fram-bue-sas'],
])('%s breaks into %s', (word, syllables) => {
  expect(syllablesOf(word).join('-')).toBe(syllables)
})
