/** The issuer of the tickets: where it stands in the restaurant's row, and what a save writes there. */
import type { Country } from '../../../../domain/countries.ts'
import type { Rows } from '../../../../domain/rows.ts'
import { inField } from '../../../../domain/typed-number.ts'
import { numberIn } from '../../../shared/kit/index.ts'

export interface Issuer {
  nif: string
  razon_social: string
  direccion: string
  serie: string
  iva: string
  modo: string
}

/** By which rules the tickets are issued. */
const modes: Record<string, { label: string; about: string }> = {
  no_verifactu: {
    label: 'No Verifactu (recomendado para empezar)',
    about:
      'Emisión local con hash encadenado + QR. Los registros quedan guardados e inmutables y se aportan si AEAT los requiere. Todavía no se firman ni se envían a AEAT, y el RD 1007/2023 exige una de las dos cosas: consulta con tu asesor.',
  },
  // nothing sends tickets yet, so this one must not sound as if it did
  verifactu: {
    label: 'Verifactu (envío en tiempo real a AEAT)',
    about:
      'Todavía no disponible: requiere el certificado digital del emisor y la conexión con AEAT, que aún no se pueden configurar. Si lo eliges, los tickets se emiten igual que en «No Verifactu»: ninguno se envía a AEAT ni lleva CSV.',
  },
  desactivado: {
    label: 'Desactivado',
    about:
      'No se emiten tickets fiscales. Solo para desarrollo o locales no obligados. Los cobros llevan un número de recibo («RECIBO-…»).',
  },
}

/** Elsewhere no agency has rules for them that are known here. */
const plainModes: typeof modes = {
  no_verifactu: {
    label: 'Con ticket fiscal',
    about: 'Cada cobro lleva un ticket con tus datos fiscales y un número correlativo, sin huecos.',
  },
  desactivado: {
    label: 'Desactivado',
    about: 'No se emiten tickets fiscales. Los cobros llevan un número de recibo («RECIBO-…»).',
  },
}

export const modesIn = ({ isVerifactu }: Country) => (isVerifactu ? modes : plainModes)

/** Until it has been saved once, it is proposed from what the restaurant says of itself. */
export const issuerOf = (row: Rows['locales']): Issuer => ({
  nif: row.nif_fiscal || row.datos_fiscales.nif || row.datos_fiscales.cif || '',
  razon_social: row.razon_social || row.datos_fiscales.razon_social || row.nombre,
  direccion: row.direccion_fiscal || row.datos_fiscales.direccion || '',
  serie: row.config_fiscal.serie || '001',
  iva: inField(row.config_fiscal.iva ?? 10),
  modo: row.modo_verifactu || 'no_verifactu',
})

export function withIssuer(row: Rows['locales'], typed: Partial<Issuer>) {
  const issuer = { ...issuerOf(row), ...typed }
  const nif = writtenTaxId(issuer.nif)
  const razon_social = issuer.razon_social.trim()
  const direccion = issuer.direccion.trim()
  const design = row.config_impresoras.ticket_design
  return {
    nif_fiscal: nif,
    razon_social,
    direccion_fiscal: direccion,
    modo_verifactu: issuer.modo in modes ? issuer.modo : 'no_verifactu',
    datos_fiscales: {
      ...row.datos_fiscales,
      nif,
      cif: nif,
      razon_social,
      direccion,
    },
    config_fiscal: {
      ...row.config_fiscal,
      serie: issuer.serie.trim() || '001',
      iva: issuer.iva.trim() ? numberIn(issuer.iva) : 10,
    },
    // the bill before the payment names the same issuer as the ticket after it
    ...(typed.nif !== undefined && design?.cif
      ? { config_impresoras: { ...row.config_impresoras, ticket_design: { ...design, cif: nif } } }
      : {}),
  }
}

export const writtenTaxId = (typed: string) => typed.trim().toUpperCase()
