// The pages on which the user signs in to other services. In life they belong to those services; here they are this
// desktop's own, so that a sign-in can be followed to its end without any of them.
import { randomBytes } from 'node:crypto'
import type { Clock } from '../clock.ts'
import type { Area, Caller, HttpAnswer } from '../service/area.ts'
import type { Pairing } from './pairing.ts'

const AT = '/api/demo-sign-in/'
const VALID_FOR_MS = 10 * 60_000

interface SignIn {
  /** The phone that began it, without which it leads nowhere. */
  deviceId: string
  /** The service that asks. */
  name: string
  /** What happens once the user allowed it. */
  allowed: () => void
  /** Done as soon as the page is opened: whoever scanned a code has said yes. */
  atOnce: boolean
  until: number
}

export class SignInPages {
  private readonly clock: Clock
  private readonly open = new Map<string, SignIn>()

  constructor(clock: Clock, pairing: Pairing) {
    this.clock = clock
    pairing.onRevoked(gone => {
      for (const [key, { deviceId }] of this.open) if (deviceId === gone) this.open.delete(key)
    })
  }

  /** The address of a page that works once. */
  begin({ deviceId, origin }: Caller, name: string, allowed: () => void, atOnce = false): string {
    const now = this.clock.now()
    for (const [key, { until }] of this.open) if (until <= now) this.open.delete(key)
    const key = randomBytes(18).toString('base64url')
    this.open.set(key, { deviceId, name, allowed, atOnce, until: now + VALID_FOR_MS })
    return `${origin}${AT}${key}`
  }

  area(): Area {
    return {
      routes: [
        {
          at: `GET ${AT}*`,
          open: true,
          answer: ({ url, request }) => {
            const words = wordsFor(request.headers['accept-language'])
            const key = url.pathname.slice(AT.length)
            const signIn = this.find(key)
            if (!signIn) return page(words, words.over, '', 404)
            if (signIn.atOnce) return this.allow(key, signIn, words)
            return page(
              words,
              words.asks(signIn.name),
              `<p>${words.what}</p><form method="post"><button>${words.allow}</button></form>`,
            )
          },
        },
        {
          at: `POST ${AT}*`,
          open: true,
          answer: ({ url, request }) => {
            const words = wordsFor(request.headers['accept-language'])
            const key = url.pathname.slice(AT.length)
            const signIn = this.find(key)
            return signIn ? this.allow(key, signIn, words) : page(words, words.over, '', 404)
          },
        },
      ],
    }
  }

  private find(key: string): SignIn | undefined {
    const signIn = this.open.get(key)
    return signIn && signIn.until > this.clock.now() ? signIn : undefined
  }

  private allow(key: string, { name, allowed }: SignIn, words: Words): HttpAnswer {
    this.open.delete(key)
    allowed()
    return page(words, words.done(name), `<p>${words.back}</p>`)
  }
}

const english = {
  language: 'en',
  asks: (name: string) => `Tarn wants to use ${name}`,
  what: 'This is a demo sign-in page. No account is used, and nothing leaves this computer.',
  allow: 'Allow',
  done: (name: string) => `${name} is connected`,
  back: 'You can close this page and go back to Tarn.',
  over: 'This sign-in link has expired or was already used',
}
type Words = typeof english

const chinese: Words = {
  language: 'zh',
  asks: name => `Tarn 想使用 ${name}`,
  what: '这是演示用的登录页面：不涉及任何账号，也没有数据离开这台电脑。',
  allow: '允许',
  done: name => `已连接 ${name}`,
  back: '可以关闭此页面，返回 Tarn。',
  over: '此登录已使用或已过期',
}

const wordsFor = (languages = '') => (/^zh/i.test(languages) ? chinese : english)

const escaped = (text: string) => text.replace(/[<>&"]/g, found => `&#${found.charCodeAt(0)};`)

/** `body` is our own; `title` may hold a name that the user typed. */
function page({ language }: Words, title: string, body: string, status = 200): HttpAnswer {
  return {
    status,
    headers: {
      'content-type': 'text/html; charset=utf-8',
      'content-security-policy':
        "default-src 'none'; style-src 'unsafe-inline'; form-action 'self'; frame-ancestors 'none'",
      // Without any, a form would come back as from nowhere, and be refused.
      'referrer-policy': 'same-origin',
    },
    body: `<!doctype html>
<html lang="${language}">
  <meta charset="utf-8" />
  <meta name="viewport" content="width=device-width, initial-scale=1" />
  <title>${escaped(title)}</title>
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
  <h1>${escaped(title)}</h1>
  ${body}
</html>
`,
  }
}
