// Pages on which the user signs in to other services. On a real desktop, they belong to those services. The demo
// desktop serves its own pages, so that a sign-in can be completed without the services.
import { randomBytes } from 'node:crypto'
import type { Clock } from '../clock.ts'
import type { ApiEndpoints, HttpResponse, RequestingDevice } from '../service/endpoints.ts'
import type { PairedDeviceRegistry } from './pairing.ts'

const SIGN_IN_PATH = '/api/demo-sign-in/'
const SIGN_IN_LINK_LIFETIME_MS = 10 * 60_000

interface PendingSignIn {
  /** The phone that started the sign-in. The page stops working when this phone is removed. */
  deviceId: string
  /** Name of the service that the user connects. */
  serviceName: string
  /** Called when the user has allowed the connection. */
  onAllowed: () => void
  /**
   * Completes the sign-in as soon as the page is opened. Used for QR codes, where scanning the code counts as consent.
   */
  skipsConfirmation: boolean
  expiresAt: number
}

export class SignInPageServer {
  private readonly clock: Clock
  private readonly pendingSignIns = new Map<string, PendingSignIn>()

  constructor(clock: Clock, pairing: PairedDeviceRegistry) {
    this.clock = clock
    pairing.onDeviceRevoked(revokedDeviceId => {
      for (const [key, { deviceId }] of this.pendingSignIns)
        if (deviceId === revokedDeviceId) this.pendingSignIns.delete(key)
    })
  }

  /** Returns the URL of a page that can be used only once. */
  createPage(
    { deviceId, origin }: RequestingDevice,
    serviceName: string,
    onAllowed: () => void,
    skipsConfirmation = false,
  ): string {
    const now = this.clock.now()
    for (const [key, { expiresAt }] of this.pendingSignIns)
      if (expiresAt <= now) this.pendingSignIns.delete(key)
    const key = randomBytes(18).toString('base64url')
    this.pendingSignIns.set(key, {
      deviceId,
      serviceName,
      onAllowed,
      skipsConfirmation,
      expiresAt: now + SIGN_IN_LINK_LIFETIME_MS,
    })
    return `${origin}${SIGN_IN_PATH}${key}`
  }

  endpoints(): ApiEndpoints {
    return {
      routes: [
        {
          pattern: `GET ${SIGN_IN_PATH}*`,
          isPublic: true,
          respond: ({ url, request }) => {
            const texts = textsFor(request.headers['accept-language'])
            const key = url.pathname.slice(SIGN_IN_PATH.length)
            const signIn = this.findPendingSignIn(key)
            if (!signIn) return renderPage(texts, texts.expiredTitle, '', 404)
            if (signIn.skipsConfirmation) return this.completeSignIn(key, signIn, texts)
            return renderPage(
              texts,
              texts.connectTitle(signIn.serviceName),
              `<p>${texts.explanation}</p><form method="post"><button>${texts.allow}</button></form>`,
            )
          },
        },
        {
          pattern: `POST ${SIGN_IN_PATH}*`,
          isPublic: true,
          respond: ({ url, request }) => {
            const texts = textsFor(request.headers['accept-language'])
            const key = url.pathname.slice(SIGN_IN_PATH.length)
            const signIn = this.findPendingSignIn(key)
            return signIn
              ? this.completeSignIn(key, signIn, texts)
              : renderPage(texts, texts.expiredTitle, '', 404)
          },
        },
      ],
    }
  }

  private findPendingSignIn(key: string): PendingSignIn | undefined {
    const signIn = this.pendingSignIns.get(key)
    return signIn && signIn.expiresAt > this.clock.now() ? signIn : undefined
  }

  private completeSignIn(
    key: string,
    { serviceName, onAllowed }: PendingSignIn,
    texts: PageTexts,
  ): HttpResponse {
    this.pendingSignIns.delete(key)
    onAllowed()
    return renderPage(texts, texts.connectedTitle(serviceName), `<p>${texts.closeHint}</p>`)
  }
}

const english = {
  language: 'en',
  connectTitle: (name: string) => `Tarn wants to use ${name}`,
  explanation: 'This is a demo sign-in page. No account is used, and nothing leaves this computer.',
  allow: 'Allow',
  connectedTitle: (name: string) => `${name} is connected`,
  closeHint: 'You can close this page and go back to Tarn.',
  expiredTitle: 'This sign-in link has expired or was already used',
}
type PageTexts = typeof english

const chinese: PageTexts = {
  language: 'zh',
  connectTitle: name => `Tarn 想使用 ${name}`,
  explanation: '这是演示用的登录页面：不涉及任何账号，也没有数据离开这台电脑。',
  allow: '允许',
  connectedTitle: name => `已连接 ${name}`,
  closeHint: '可以关闭此页面，返回 Tarn。',
  expiredTitle: '此登录已使用或已过期',
}

const textsFor = (languages = '') => (/^zh/i.test(languages) ? chinese : english)

const escapeHtml = (text: string) => text.replace(/[<>&"]/g, character => `&#${character.charCodeAt(0)};`)

/**
 * `title` may contain a name that the user entered, so it is escaped. `body` is inserted as HTML, and must not contain
 * user input.
 */
function renderPage({ language }: PageTexts, title: string, body: string, status = 200): HttpResponse {
  return {
    status,
    headers: {
      'content-type': 'text/html; charset=utf-8',
      'content-security-policy':
        "default-src 'none'; style-src 'unsafe-inline'; form-action 'self'; frame-ancestors 'none'",
      // Without a referrer, browsers submit the form with the origin "null", and the request would be rejected.
      'referrer-policy': 'same-origin',
    },
    body: `<!doctype html>
<html lang="${language}">
  <meta charset="utf-8" />
  <meta name="viewport" content="width=device-width, initial-scale=1" />
  <title>${escapeHtml(title)}</title>
  <style>
    :root { color-scheme: light dark; font: 17px/1.5 system-ui; }
    body { max-width: 22rem; margin: 18vh auto; padding: 0 24px; text-align: center; }
    h1 { font-size: 1.4rem; line-height: 1.3; }
    p { color: light-dark(#555, #bbb); }
    button {
      width: 100%; min-height: 50px; margin-top: 12px; border: 0; border-radius: 25px; font: inherit;
      font-weight: 600; color: light-dark(#fff, #111); background: light-dark(#111, #eee);
    }
  </style>
  <h1>${escapeHtml(title)}</h1>
  ${body}
</html>
`,
  }
}
