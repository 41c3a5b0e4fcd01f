import { cpuTime } from 'kiva/testing/cpuTime'
import { expect, test } from 'vitest'
import { parseMarkdown } from '../text/parseMarkdown'
import { findMisleadingAddress } from './findMisleadingAddress'
import { linkContext } from './linkContext'

test.each([
  ['https://github.com/login', 'https://evil.example/login'],
  ['github.com', 'https://github.com.evil.example/'],
  ['www.github.com', 'https://github.com@evil.example'],
  ['Sign in at github.com/login now', 'https://evil.example'],
  ['git\u200bhub.com', 'https://evil.example'],
  ['github。com', 'https://evil.example'],
  ['https://github.com/tarn/lamp', 'https://github.com/stranger/lamp'],
  ['https://github.com', 'https://evil.example\\@github.com'],
  ['http://192.168.0.1/router', 'https://evil.example/router'],
  ['http://localhost:3000', 'https://evil.example'],
  ['help@bank.example', 'mailto:help@evil.example'],
  ['https://github.com', 'tel:+1900'],
  ['https://github.com/login', 'http://localhost:3000/login'],
  ['https://github.com/login', '/home/me/login.html'],
  ['𝗀𝗂𝗍𝗁𝗎𝖻.𝖼𝗈𝗆', 'https://evil.example'],
  ['github․com', 'https://evil.example'],
  ['gi\u0332thub.com', 'https://thub.com'],
  [`${'Read this. '.repeat(60)}https://github.com`, 'https://evil.example'],
  ['github.com·login', 'https://evil.example'],
  ['https:∕∕github.com', 'https://evil.example'],
  ['commbank.com.au', 'https://evil.example'],
  ['sparkasse.de', 'https://evil.example'],
  ['\u202emoc.buhtig', 'https://evil.example'],
  ['com\u200f.\u200fgithub', 'https://evil.example'],
  ['https://gіthub.com', 'https://gіthub.com'],
  ['点击github.com登录', 'https://evil.example'],
  ['localhost:3000', 'https://evil.example'],
  ['https://github.com+login+aaa@evil.example', 'https://github.com+login+aaa@evil.example'],
  ['paypaI.com', 'https://paypaI.com'],
  ['help@PayPaI.com', 'mailto:help@PayPaI.com'],
  ['https://www.googIe.com/maps', 'https://www.googie.com/maps'],
  ['goIdman.com', 'https://goidman.com'],
  ['🅖🅘🅣🅗🅤🅑.com', 'https://evil.example'],
  ['accounts.google', 'https://evil.example'],
  ['help@bank.koeln', 'mailto:help@evil.koeln'],
  ['help@bank.example', 'https://evil.example'],
  ['github.com@login', 'https://evil.example'],
  ['Call bank.example', 'tel:+1900'],
  ['Write to help@bank.example', 'mailto:help%40evil.example'],
  ['Write to help@bank.example', 'mailto:?to=help@evil.example'],
  ['github.com', '/home/me/login.html'],
  ['Sign in at https://github.com', '/home/me/login.html'],
  ['github.io', 'https://stranger.github.io'],
  ['wordpress.com', 'https://login-page.wordpress.com'],
  ['okta.com', 'https://bank-login.okta.com'],
  ['s3.amazonaws.com', 'https://stranger.s3.amazonaws.com'],
  ['https://python.org', 'https://stranger.python.org'],
  ['python.org/downloads', 'https://docs.python.org/downloads'],
  ['asp.net/login', 'https://evil.example/login'],
])('"%s" looks like a different address than %s', (linkText, url) =>
  expect(findMisleadingAddress({ words: linkText }, url)).not.toBeNull(),
)

test.each([
  ['the sign-in', 'https://evil.example'],
  ['https://GitHub.com/tarn/lamp/', 'https://github.com/tarn/lamp'],
  ['github.com/tarn/lamp…', 'https://www.github.com/tarn/lamp/pull/3?a=b'],
  ['https://de.wikipedia.org/wiki/Köln', 'https://de.wikipedia.org/wiki/K%C3%B6ln'],
  ['https://harbour.example:8443/x', 'https://harbour.example:8443/x'],
  ['lamp.ts', 'https://github.com/tarn/lamp/blob/main/src/lamp.ts'],
  ['Node.js 24.1', 'https://nodejs.org'],
  ['the com.tarn.lamp build 1.2.3', 'https://evil.example'],
  ['Array.from', 'https://developer.mozilla.org/docs/Array/from'],
  ['help@tarn.example', 'mailto:help@tarn.example?subject=Hi'],
  ['+49 40 123', 'tel:+4940123'],
  ['john.doe@tarn.example', 'mailto:john.doe@tarn.example'],
  ['https://пример.рф/о-нас', 'https://пример.рф/о-нас'],
  ['Lamp.app', '/Applications/Lamp.app'],
  ['src/lamp.ts', '/home/me/src/lamp.ts'],
  ['build.py', 'https://github.com/tarn/lamp/blob/main/build.py'],
  ['gіthub.com', 'https://github.com'],
  ['localhost:3000', 'http://localhost:3000/'],
  ['http://localhost:3000', 'http://127.0.0.1:3000/'],
  ['https://github.com', 'https://github%2ecom:0443'],
  ['LinkedIn.com', 'https://linkedin.com'],
  ['https://OpenAI.com', 'https://openai.com'],
  ['IKEA.com', 'https://ikea.com'],
  ['Iowa.gov', 'https://www.iowa.gov'],
  ['MinIO.dev', 'https://minio.dev'],
  ['react@18.2.0', 'https://www.npmjs.com/package/react'],
  ['next.js@15', 'https://nextjs.org/docs'],
  ['logo@2x.png', 'assets/logo@2x.png'],
  ['console.info', 'src/log.ts'],
  ['Stripe.com pricing analysis', 'reports/stripe.md'],
  ['Traffic on acme.com', 'tarn:visual:traffic'],
  ['ASP.NET Core docs', 'https://learn.microsoft.com/aspnet'],
  ['System.IO', 'https://learn.microsoft.com/dotnet/api/system.io'],
  ['wikipedia.org', 'https://en.wikipedia.org/wiki/Lamp'],
  ['Python.org', 'https://docs.python.org/3/'],
])('"%s" is an honest text for a link to %s', (linkText, url) =>
  expect(findMisleadingAddress({ words: linkText }, url)).toBeNull(),
)

test.each([
  // Users can't distinguish the text around these links from the links themselves.
  ['[github](https://evil.example)[.com/login](https://evil.example)', true],
  ['**[github](https://evil.example)**.com', true],
  ['https://github.com/[login](https://evil.example)', true],
  ['[github\u200a](https://evil.example)[.com](https://evil.example)', true],
  ['\u202eHere: [moc.buhtig](https://evil.example)', true],
  [String.raw`[$\text{github}.\text{com}$](https://evil.example)`, true],
  [String.raw`[$\text{github}\unicode{46}\text{com}$](https://evil.example)`, true],
  [String.raw`[$\text{github}{\small\bullet}\text{com}$](https://evil.example)`, true],
  [String.raw`[$\frac{a}{b} \le \text{mean}$](https://docs.example)`, false],
  // The text around these links doesn't look like part of their address.
  ['详见[github.com/tarn](https://github.com/tarn)的说明', false],
  ['[https://github.com](https://github.com)。然后', false],
  ['[github.com](https://github.com)・[gitlab.com](https://gitlab.com)', false],
  ['See github.com: [docs](https://docs.example)', false],
  ['github.com,[docs](https://docs.example)', false],
  ['[github.com](https://github.com)/[tarn](https://github.com/tarn)', false],
  ['[github.com](https://github.com)[1](https://docs.example)', false],
  ['(see [github.com/tarn](https://github.com/tarn/lamp)).', false],
  ['\u200fانظر [github.com](https://github.com).', false],
])('%s is misleading: %s', (text, deceives) => {
  const [block] = parseMarkdown(text)
  const paragraph = block?.type === 'paragraph' ? block.inline : []
  const links = paragraph.flatMap(node => (node.type === 'strong' ? node.children : node))
  const isMisleading = links.some(
    node =>
      node.type === 'link' &&
      findMisleadingAddress(linkContext(paragraph, node.children), node.href) !== null,
  )
  expect(isMisleading).toBe(deceives)
})

test('the time for long words grows only linearly', () => {
  const names = [`${'a.'.repeat(50_000)}/`, 'a'.repeat(100_000)]
  expect(
    cpuTime(() => names.map(linkText => findMisleadingAddress({ words: linkText }, 'https://a.example'))),
  ).toBeLessThan(500)
})
