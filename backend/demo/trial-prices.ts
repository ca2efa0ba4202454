/** The price list with which the work of sales reps can be tried out, as PRICE_LIST takes it. */
export const trialPrices = `[{"nombre":"Gratis","precio":0},
  {"nombre":"Básico","precio":39,"bonus":40,"bonus_anual":20},
  {"nombre":"Profesional","precio":79,"bonus":80,"bonus_anual":40,"preferido":true},
  {"nombre":"A medida","precio":null,"bonus":150,"bonus_anual":75}]`
