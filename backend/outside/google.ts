/** Signing in with a Google account: the address of Google's page, and who comes back from it. */
import { createRemoteJWKSet, jwtVerify } from 'jose'
import type { GoogleClient, Settings } from '../server/settings.ts'

export interface GooglePerson {
  /** An address that Google has checked. */
  email: string
  /** full_name, given_name and the like. */
  metadata: Record<string, string>
}

export interface Google {
  /** The page where the person chooses an account. `state` and `nonce` come back with the answer. */
  page(ask: { state: string; nonce: string }): string
  /** Fails unless Google itself says who it is, to us and for this sign-in. */
  person(answer: { code: string; nonce: string }): Promise<GooglePerson>
}

/** Where the stand-in shows its page. */
export const standInPath = '/auth/google/stand-in'

export function openGoogle(settings: Settings): Google | null {
  if (settings.google === 'stand-in') return standIn(settings)
  return settings.google && realGoogle(settings.google, `${settings.siteUrl}/auth/google/return`)
}

const keys = createRemoteJWKSet(new URL('https://www.googleapis.com/oauth2/v3/certs'))

function realGoogle({ clientId, clientSecret }: GoogleClient, returnTo: string): Google {
  const ours = { client_id: clientId, redirect_uri: returnTo }
  return {
    page: ask =>
      `https://accounts.google.com/o/oauth2/v2/auth?${new URLSearchParams({
        ...ours,
        ...ask,
        response_type: 'code',
        scope: 'openid email profile',
        prompt: 'select_account',
      })}`,
    async person({ code, nonce }) {
      const reply = await fetch('https://oauth2.googleapis.com/token', {
        method: 'POST',
        body: new URLSearchParams({
          ...ours,
          code,
          client_secret: clientSecret,
          grant_type: 'authorization_code',
        }),
        signal: AbortSignal.timeout(10_000),
      })
      if (!reply.ok) throw new Error(`Google refused the code (${reply.status})`)
      const { id_token } = (await reply.json()) as { id_token: string }
      const { payload } = await jwtVerify(id_token, keys, {
        audience: clientId,
        issuer: ['https://accounts.google.com', 'accounts.google.com'],
      })
      if (payload.nonce !== nonce) throw new Error('The answer belongs to another sign-in')
      if (!payload.email || payload.email_verified !== true)
        throw new Error('Google has not checked the address')
      const { email, name, given_name } = payload as Record<string, string | undefined>
      return {
        email: email as string,
        metadata: { ...(name && { full_name: name }), ...(given_name && { given_name }) },
      }
    },
  }
}

/** Believes what was typed on its page: the code is the person. */
const standIn = (settings: Settings): Google => ({
  page: ask => `${settings.siteUrl}${standInPath}?${new URLSearchParams(ask)}`,
  async person({ code }) {
    const { email, name } = JSON.parse(code)
    return { email, metadata: { full_name: name, given_name: name.split(' ')[0] } }
  },
})
