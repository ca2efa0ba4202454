/** The models that a restaurant may choose for its assistant, and what to expect of them. */

export const models = {
  'Gratuitos (pueden ser mas lentos)': {
    '': 'Por defecto (Gratuito)',
    'google/gemma-3-27b-it:free': 'Google Gemma 3 27B (Gratis)',
    'meta-llama/llama-4-scout:free': 'Llama 4 Scout (Gratis)',
    'meta-llama/llama-4-maverick:free': 'Llama 4 Maverick (Gratis)',
  },
  'Ultra Economicos (~0.001€/mensaje)': {
    'google/gemini-2.5-flash-lite': 'Gemini 2.5 Flash Lite (Recomendado ⚡)',
  },
  'Recomendados (~0.01€/mensaje)': {
    'google/gemini-2.5-flash': 'Gemini 2.5 Flash',
    'openai/gpt-4o-mini': 'GPT-4o Mini',
    'anthropic/claude-haiku-4-5-20251001': 'Claude Haiku 4.5',
  },
  'Premium (~0.03-0.05€/mensaje)': {
    'openai/gpt-4o': 'GPT-4o',
    'anthropic/claude-sonnet-4-6': 'Claude Sonnet 4.6',
    'google/gemini-2.5-pro': 'Gemini 2.5 Pro',
  },
}

/** Its sign, its colour and its words. */
export function modelNote(model: string): [string, string, string] {
  // The default choice has no model id. Without this case it would pass the two tests below and
  // end at the premium note.
  if (!model)
    return [
      'warning',
      'text-warning',
      'Modelo gratuito seleccionado. Las respuestas pueden no ser 100% precisas y el bot podria inventar platos. Para mejor calidad, elige un modelo de pago.',
    ]
  // Comes before the test for "lite", so an id with both marks would get the note for free models.
  // "google/gemma-3-27b-it:free" stops here.
  if (model.includes(':free'))
    return [
      'warning',
      'text-warning',
      'Modelo gratuito. Funciona pero puede alucinar. Necesitas una API Key de OpenRouter (gratuita).',
    ]
  // Looks for a part of the id, which among the listed models only "google/gemini-2.5-flash-lite"
  // has. A new id with "lite" in it would get this note and its price as well.
  if (model.includes('lite'))
    return [
      'info',
      'text-info',
      'Modelo ultra económico (~0.001€/mensaje). Rápido y con buena precisión para la mayoría de restaurantes. Mejor relación calidad/precio.',
    ]
  // Whatever is left lands here, from "openai/gpt-4o-mini" to "openai/gpt-4o", and also an id that
  // `models` does not list.
  return [
    'check_circle',
    'text-success',
    'Modelo premium. Respuestas precisas y fiables. Necesitas credito en tu cuenta de OpenRouter.',
  ]
}
