/**
 * Every setting of the service, read from the environment (or from a `.env` file beside package.json).
 * None is needed to try it out.
 */
import { existsSync } from 'node:fs'
import { join, resolve } from 'node:path'
import { type Plan, readPriceList } from '../../domain/price-list.ts'
import { trialPrices } from '../demo/trial-prices.ts'

/** A setting or a data folder that the service cannot start with; its message is for the person who starts it. */
export class SettingsError extends Error {}

export interface Settings {
  /** PORT: the port of the site and the backend. */
  port: number
  /** LISTEN: the machine's address at which it is reached; 127.0.0.1 is for a proxy on the same machine alone. */
  listen: string
  /**
   * DATA_DIR: the folder of the embedded database, the uploaded files and, without a mail server, the mails. It begins at
   * the code's folder.
   */
  dataDir: string
  /** DATABASE_URL: a Postgres server (15 or newer) in place of the embedded database; several processes may share it. */
  databaseUrl: string | null
  /**
   * DATABASE_CONNECTIONS: the most connections to that server that this process opens. Four processes with the usual
   * number fit a server as it is installed.
   */
  databaseConnections: number
  /** PROXIES: how many proxies or load balancers stand in front; they say from where a request comes. */
  proxies: number
  /**
   * DEMO: 0 leaves an empty database empty; otherwise the first start fills it with a demo restaurant. `remove` takes that
   * away again, and goes on as 0.
   */
  demo: boolean
  removesDemo: boolean
  /**
   * VISITOR_DEMOS: 0 closes the page `/demo`, on which any visitor gets a small restaurant of their own for a day; the other
   * pages then do not offer it.
   */
  visitorDemos: boolean
  /**
   * TRIAL_PRINTERS: 1 puts receipt printers at the addresses `/impresora/<name>`, whose paper shows on the page
   * `/impresoras` to whoever opens it; 0 leaves them out. Without it they come and go with DEMO.
   */
  trialPrinters: boolean
  /**
   * CARD_TERMINAL_URL and CARD_TERMINAL_KEY: the service that drives the restaurants' card terminals, and our key there.
   * Without them the demo has a trial terminal beside the trial printers; its guest is whoever opens the page `/datafono`.
   */
  cardService: CardService | null
  /**
   * STRIPE_URL: where Stripe answers, for its test servers. Each restaurant has its own key there; for the demo a trial card page
   * at `/tarjeta` stands in, beside the trial printers.
   */
  stripeUrl: string | null
  /**
   * STRIPE_KEY: the service's own key there, for what restaurants pay to be set up. Without it the trial card page takes its place
   * beside the trial printers.
   */
  stripeKey: string | null
  /**
   * MAPS_BROWSER_KEY: our key at the maps service, with which pages find streets while somebody types, and the service asks
   * where a chosen one lies. It needs three interfaces, switched on there and allowed to the key: Maps JavaScript API, Places API
   * (New) and Geocoding API. Anybody can read it, so limit it to these, and to the site's address (SITE_URL).
   * Without it some trial streets stand beside the trial printers.
   */
  mapsBrowserKey: string | null
  /**
   * AI_URL: the service whose models read and write for the restaurants, each with its own key: any that answers
   * `<AI_URL>/chat/completions` in the usual form. AI_MODEL: its model for restaurants that have chosen none in their office;
   * it has to see pictures. Beside the trial printers a stand-in answers whoever has no key. AI_KEY: our own key there, with which the support chat's
   * assistant answers; without it people do.
   */
  ai: AiService
  /** WHATSAPP_URL: where a conversation on WhatsApp opens, with the phone after it. Without it https://wa.me. */
  whatsAppUrl: string | null
  /** RECIPE_PHOTO_URL: the picture over the recipes of the book that have none of their own. */
  recipePhotoUrl: string | null
  /** PRIVACY_URL: the privacy policy that guests accept when they join a restaurant's club. Without it our own page. */
  privacyUrl: string
  /**
   * COMPANY_NAME, COMPANY_TAX_ID, COMPANY_ADDRESS and COMPANY_EMAIL: who runs this service, for the pages on privacy,
   * cookies and deleted accounts. These name what is missing.
   */
  company: Record<`COMPANY_${'NAME' | 'TAX_ID' | 'ADDRESS' | 'EMAIL'}`, string>
  /**
   * OPERATORS: the e-mail addresses of those who run the service, with commas between them. Whoever has shown that such an
   * address is theirs reaches every restaurant, at `/superadmin-panel/`.
   */
  operators: string[]
  /**
   * PRICE_LIST: what the service costs its restaurants in a month, and what a sales rep earns with each sale:
   * `[{"nombre":"Gratis","precio":0},{"nombre":"Básico","precio":39,"bonus":40,"bonus_anual":20,"preferido":true}]`. A price of
   * null is negotiated with each restaurant. Without it the demo has a list to try; elsewhere nothing is sold.
   */
  priceList: Plan[]
  /**
   * ANALYTICS_ID: the measurement id of the public pages at the analytics provider, whose tag comes from ANALYTICS_URL.
   * Without it visitors are neither measured nor asked for cookies.
   */
  analytics: { id: string; url: string } | null
  /** SITE_URL: the address under which people reach the service, for links in mails and on tickets. */
  siteUrl: string
  /** MAIL_URL: the mail server, smtp://user:password@host:port. Without it mails are kept in DATA_DIR/mail. */
  mailUrl: string | null
  /** MAIL_FROM: the sender of the mails. */
  mailFrom: string
  /** CAMPAIGN_FROM: the address from which restaurants write to their customers. Without it that of MAIL_FROM. */
  campaignFrom: string
  /**
   * GOOGLE_CLIENT_ID and GOOGLE_CLIENT_SECRET: the Google sign-in. At Google, `<SITE_URL>/auth/google/return` has to be registered
   * for this client as an authorized redirect URI ("URI de redireccionamiento autorizado"), or it refuses everybody. Without them the
   * button says it is not set up.
   * GOOGLE_STAND_IN: 1 puts a page of our own in Google's place, which believes whatever address is typed there.
   * For trying the sign-in out, on this machine only.
   */
  google: GoogleClient | 'stand-in' | null
  /** DEBUG_CONSOLE: 1 lets `?debug=1` in a page's address open a console on that device, for looking into its troubles. */
  debugConsole: boolean
}

export interface CardService {
  url: string
  key: string
}

export interface AiService {
  url: string
  model: string
  key: string | null
}

export interface GoogleClient {
  clientId: string
  clientSecret: string
}

export function readSettings(given: Record<string, string | undefined> = process.env): Settings {
  const port = wholeNumber(given, 'PORT', 3000, 0, 65535)
  const siteUrl = webAddress(given, 'SITE_URL') ?? `http://localhost:${port}`
  const mailFrom = given.MAIL_FROM || 'Zantivo <no-reply@localhost>'
  const demo = oneOf(given, 'DEMO', ['1', '0', 'remove']) === '1'
  return {
    port,
    listen: given.LISTEN || '0.0.0.0',
    dataDir: dataFolder(given.DATA_DIR || 'data'),
    databaseUrl: address(given, 'DATABASE_URL', ['postgres:', 'postgresql:']),
    databaseConnections: wholeNumber(given, 'DATABASE_CONNECTIONS', 20, 4, 1000),
    proxies: wholeNumber(given, 'PROXIES', 0, 0, 10),
    demo,
    removesDemo: given.DEMO === 'remove',
    visitorDemos: oneOf(given, 'VISITOR_DEMOS', ['1', '0']) === '1',
    trialPrinters:
      (given.TRIAL_PRINTERS ? oneOf(given, 'TRIAL_PRINTERS', ['1', '0']) : given.DEMO || '1') === '1',
    cardService: cardService(given),
    stripeUrl: webAddress(given, 'STRIPE_URL'),
    stripeKey: stripeKey(given),
    mapsBrowserKey: mapsBrowserKey(given),
    ai: {
      url: webAddress(given, 'AI_URL') ?? 'https://openrouter.ai/api/v1',
      model: given.AI_MODEL || 'google/gemma-3-27b-it:free',
      key: given.AI_KEY || null,
    },
    whatsAppUrl: webAddress(given, 'WHATSAPP_URL'),
    recipePhotoUrl: webAddress(given, 'RECIPE_PHOTO_URL'),
    privacyUrl: webAddress(given, 'PRIVACY_URL') ?? '/privacidad',
    company: {
      COMPANY_NAME: given.COMPANY_NAME || '',
      COMPANY_TAX_ID: inForm(given, 'COMPANY_TAX_ID', taxId, 'un número fiscal, como B12345674'),
      COMPANY_ADDRESS: given.COMPANY_ADDRESS || '',
      COMPANY_EMAIL: inForm(given, 'COMPANY_EMAIL', mailAddress, 'un correo, como hola@casa.es'),
    },
    operators: operators(given),
    priceList: priceList(given, demo),
    analytics: given.ANALYTICS_ID
      ? {
          id: inForm(given, 'ANALYTICS_ID', measurementId, 'un ID de medición, como G-ABC123'),
          url: webAddress(given, 'ANALYTICS_URL') ?? 'https://www.googletagmanager.com/gtag/js',
        }
      : null,
    siteUrl,
    mailUrl: address(given, 'MAIL_URL', ['smtp:', 'smtps:']),
    mailFrom,
    campaignFrom: given.CAMPAIGN_FROM || mailFrom.replace(/^.*<|>.*$/g, ''),
    google: googleStandIn(given, siteUrl) ?? both(given, 'GOOGLE_CLIENT_ID', 'GOOGLE_CLIENT_SECRET'),
    debugConsole: oneOf(given, 'DEBUG_CONSOLE', ['0', '1']) === '1',
  }
}

const project = join(import.meta.dirname, '../..')

/** Earlier versions put it where they were started from, and there such data are found. */
function dataFolder(name: string) {
  const [beside, earlier] = [resolve(project, name), resolve(name)]
  const hasData = (folder: string) => existsSync(join(folder, 'postgres'))
  if (beside === earlier || !hasData(earlier)) return beside
  if (!hasData(beside)) return earlier
  throw new SettingsError(
    `DATA_DIR: hay datos en ${beside} y en ${earlier}. Indica la ruta completa de la carpeta que vale.`,
  )
}

/** Takes the `.env` file in, when there is one; what the environment already says wins. */
export function readEnvFile(folder = project) {
  const file = join(folder, '.env')
  if (existsSync(file)) process.loadEnvFile(file)
}

type Given = Record<string, string | undefined>

function wholeNumber(given: Given, name: string, usual: number, least: number, most: number) {
  const text = given[name]
  if (!text) return usual
  const number = Number(text)
  if (Number.isInteger(number) && number >= least && number <= most) return number
  throw new SettingsError(`${name}: «${text}» no es un número entre ${least} y ${most}.`)
}

function oneOf(given: Given, name: string, choices: string[]) {
  const text = given[name] || choices[0]
  if (choices.includes(text)) return text
  throw new SettingsError(`${name}: «${text}» no vale; puede ser ${choices.join(' o ')}.`)
}

function address(given: Given, name: string, protocols: string[]) {
  const text = given[name]
  if (!text) return null
  if (URL.canParse(text) && protocols.includes(new URL(text).protocol)) return text
  // the address may hold a password, so it is not repeated
  throw new SettingsError(
    `${name}: no es una dirección que empiece por ${protocols.map(p => `${p}//`).join(' o ')}.`,
  )
}

/** Paths are put behind it. */
const webAddress = (given: Given, name: string) =>
  address(given, name, ['http:', 'https:'])?.replace(/\/$/, '') ?? null

function cardService(given: Given) {
  const url = address(given, 'CARD_TERMINAL_URL', ['http:', 'https:'])
  const key = given.CARD_TERMINAL_KEY
  if (!url && !key) return null
  if (!url || !key) throw new SettingsError('CARD_TERMINAL_URL y CARD_TERMINAL_KEY van juntos: falta uno.')
  return { url, key }
}

function stripeKey(given: Given) {
  const key = given.STRIPE_KEY || null
  if (key === null || /^[rs]k_\w+$/.test(key)) return key
  throw new SettingsError(
    `STRIPE_KEY: ${key.startsWith('pk_') ? 'es la clave publicable' : 'no es una clave de Stripe'}; ` +
      'hace falta la secreta, que empieza por sk_.',
  )
}

function mapsBrowserKey(given: Given) {
  const key = given.MAPS_BROWSER_KEY || null
  if (key === null || /^[\w-]{39}$/.test(key)) return key
  throw new SettingsError('MAPS_BROWSER_KEY: no es una clave del servicio de mapas, que tiene 39 caracteres.')
}

const mailAddress = /^[^\s@,;<>]+@[^\s@,;<>]+\.[^\s@,;<>]+$/
/** Measurement ids that begin with UA- are of a service that has ended. */
const measurementId = /^GT?-[A-Z0-9]+$/
/** Each country has its own tax id; of a Spanish one the database knows its last sign. */
const taxId = /^(?=(.*\d){5})[A-Z0-9][A-Z0-9 ./-]{4,24}$/i

/** A short text that others read: a wrong one would only show on the site. */
function inForm(given: Given, name: string, form: RegExp, what: string) {
  const text = given[name]?.trim() ?? ''
  if (!text || form.test(text)) return text
  throw new SettingsError(`${name}: «${text}» no es ${what}.`)
}

function operators(given: Given) {
  const addresses = (given.OPERATORS ?? '')
    .toLowerCase()
    .split(/[\s,;]+/)
    .filter(Boolean)
  const wrong = addresses.find(address => !/^[^@]+@[^@]+$/.test(address))
  if (wrong) throw new SettingsError(`OPERATORS: «${wrong}» no es un correo.`)
  return addresses
}

function priceList(given: Given, demo: boolean) {
  try {
    return readPriceList(given.PRICE_LIST || (demo ? trialPrices : '[{"nombre":"Gratis","precio":0}]'))
  } catch (error) {
    throw new SettingsError(`PRICE_LIST: ${(error as Error).message}.`)
  }
}

/** Only whoever sits at this machine reaches the site by such an address. */
export const isOnThisMachine = (siteUrl: string) =>
  ['localhost', '127.0.0.1'].includes(new URL(siteUrl).hostname)

function googleStandIn(given: Given, siteUrl: string) {
  if (oneOf(given, 'GOOGLE_STAND_IN', ['0', '1']) === '0') return null
  if (isOnThisMachine(siteUrl)) return 'stand-in'
  throw new SettingsError('GOOGLE_STAND_IN: deja entrar a cualquiera; solo vale con SITE_URL en localhost.')
}

function both(given: Given, id: string, secret: string) {
  if (!given[id] && !given[secret]) return null
  if (!given[id] || !given[secret]) throw new SettingsError(`${id} y ${secret} van juntos: falta uno.`)
  return { clientId: given[id], clientSecret: given[secret] }
}
