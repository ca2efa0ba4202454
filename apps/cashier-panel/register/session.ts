/** The open register of this till. No table is served while there is none. */
import type { Rows } from '../../../domain/rows.ts'

export const cashSession = {
  /** Null while the register is closed. */
  opening: null as Rows['apertura_caja'] | null,
}

/** Learns which register is open here. */
export async function checkAperturaCaja() {}
