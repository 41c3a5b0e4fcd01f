// Adding the security policy to an HTML page must take linear time, whatever HTML an agent writes.
import { buildSandboxedAppHtml } from '../src/tarn/space/sandboxedHtml'
import { compareSpeed } from './compareSpeed'

const REPEATED_HTML: Record<string, string> = {
  'a page': '<p class="a">The <b>lamp</b> is lit.</p>\n',
  'tags without an end': '<meta "<a href=\'<base ',
  'comments without an end': '<!-- a <!--',
  'tags within tags': '<me<meta>ta>',
  'one long tag': '<html a="b" c ',
}

for (const [name, piece] of Object.entries(REPEATED_HTML)) {
  const page = (length: number) => `<!doctype html>${piece.repeat(Math.ceil(length / piece.length))}`
  const [short, long] = [page(100_000), page(1_000_000)]
  compareSpeed(
    `policy for 1 MB of ${name}, against 100 KB`,
    () => buildSandboxedAppHtml(short),
    () => buildSandboxedAppHtml(long),
    { maxRatio: 12 },
  )
}
