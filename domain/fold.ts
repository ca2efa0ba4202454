/** Small letters without accents, for searching: "Jamón" is found by "jamon". */
export const fold = (text: string) =>
  text
    .toLowerCase()
    .normalize('NFD')
    .replace(/[\u0300-\u036f]/g, '')
