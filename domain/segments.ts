/**
 * The four segments of a club's members, in their order. Which one somebody is in is worked out by the database, in
 * `private.club_segments`: the best are a share of all members.
 */
export const segments = {
  vip: { label: 'VIP', sign: '👑', line: 'Los mejores clientes', colour: '#fbbf24' },
  frecuente: { label: 'Frecuente', sign: '⭐', line: 'Vienen a menudo', colour: '#34d399' },
  ocasional: { label: 'Ocasional', sign: '🔵', line: 'De vez en cuando', colour: '#3b82f6' },
  inactivo: {
    label: 'Inactivo',
    sign: '💤',
    line: 'Hace tiempo que no vienen',
    colour: '#ef4444',
  },
}
export type Segment = keyof typeof segments

/** Thresholds where a restaurant has set none, or 0. */
export const usualThresholds = {
  vip_top_pct: 10,
  vip_min_puntos: 500,
  frecuente_min_visitas: 3,
  frecuente_min_puntos: 100,
  ocasional_max_dias: 30,
  inactivo_min_dias: 30,
}
