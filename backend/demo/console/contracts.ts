/** Contracts that some sales reps have signed already. The others, as the one who is tried out, still have it before them. */
import { readFile } from 'node:fs/promises'
import { join } from 'node:path'
import type { Query } from '../../server/database/index.ts'
import { monthsAgo } from '../clock.ts'
import { repId, reps } from './reps.ts'

/**
 * Fills in the contracts of two reps as signed 14 months ago, one with a bank account and one
 * without. The keys must be those of reps, from which name and phone are taken.
 */
const signers = {
  diego: {
    nif: '12345678Z',
    direccion: 'Calle Larga 14, 2.º B, 11403 Jerez de la Frontera',
    iban: 'ES9121000418450200051332',
  },
  teresa: { nif: '87654321X', direccion: 'Plaza del Cabildo 3, 11540 Sanlúcar de Barrameda', iban: null },
}

export async function signContracts(query: Query) {
  const signature = await readFile(join(import.meta.dirname, 'firma.png'), 'base64')
  for (const [rep, { nif, direccion, iban }] of Object.entries(signers)) {
    const { nombre, telefono } = reps[rep as keyof typeof signers]
    // The text is made once within the statement, so that the stored contract and its hash agree.
    // This only updates: a rep without a contract row stays without one.
    await query(
      `update public.comercial_contratos set contenido_html = text, hash_documento = private.hash(text),
         firmado_el = $2::text::timestamptz, nombre_completo = $3, nif_dni = $4, direccion = $5, iban = $6, telefono = $7,
         firma_imagen_base64 = $8
       from private.contract_text($1::text::uuid) text where comercial_id = $1::text::uuid`,
      [
        repId(rep as keyof typeof signers),
        monthsAgo(14),
        nombre,
        nif,
        direccion,
        iban,
        telefono,
        `data:image/png;base64,${signature}`,
      ],
    )
  }
}
