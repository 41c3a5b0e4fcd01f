/*
 * Checks where markup lands in a page and which of the page's own tags survive. The position cases
 * call `injectHtmlHeadMarkup` directly, while the other tests go through `buildSandboxedAppHtml`,
 * which strips tags, wraps fragments and then injects the policy. The tests share no state.
 */
import { expect, test } from 'vitest'
import { buildSandboxedAppHtml, injectHtmlHeadMarkup } from './sandboxedHtml'

test.each([
  [
    '<!doctype html><html lang="en"><head><script>a</script></head>',
    '<!doctype html><html lang="en"><head>|<script>a</script></head>',
  ],
  ['<html><!-- <head> --><body>x', '<html><head>|</head><!-- <head> --><body>x'],
  ['<!doctype html><script>a</script><head>', '<!doctype html>|<script>a</script><head>'],
  // The paragraph starts the body, so browsers ignore the head that follows.
  ['<!doctype html><p>x</p><head>', '<!doctype html>|<p>x</p><head>'],
  ['<p title="<head>">x</p><html><head>', '|<p title="<head>">x</p><html><head>'],
  ['<header>x</header>', '|<header>x</header>'],
  // Browsers end these comments before the last "-->".
  ['<!--><script>a</script>--><head>', '|<!--><script>a</script>--><head>'],
  ['<!-- a --!><script>b</script>--><head>', '|<!-- a --!><script>b</script>--><head>'],
  ['<!-- c -->\n<!DOCTYPE html>\n<HEAD data-a=">">', '<!-- c -->\n<!DOCTYPE html>\n<HEAD data-a=">">|'],
  ['<html a"><head>', '|<html a"><head>'],
])('inserts the markup into %j', (html, injected) => {
  // No input contains "|", so its place in the result shows the insertion point.
  expect(injectHtmlHeadMarkup(html, '|')).toBe(injected)
})

test('removes a page’s own policies, base URLs and redirects', () => {
  // Cutting `<meta>` out of the third tag would leave a working meta tag. The "-" put in its place
  // gives `<me-ta http-equiv=refresh>`.
  const tags = [
    '<META http-equiv="refresh" content="0;url=//evil.io?a>b">',
    "<base href='//evil.io/'/>",
    '<me<meta>ta http-equiv=refresh>',
    '<meta<base> http-equiv=refresh>',
  ]
  const page = buildSandboxedAppHtml(
    `<!doctype html><head>${tags.join('\n')}</head><metadata>kept</metadata>`,
  )
  // The one tag left is the injected policy. A full document gets no charset or viewport tag.
  expect(page?.match(/<\/?(?:meta|base)[\s/>]/gi)).toEqual(['<meta '])
  expect(page).toMatch(
    /^<!doctype html><head><meta http-equiv="Content-Security-Policy" content="default-src 'none'/,
  )
  expect(page).toContain('<metadata>kept</metadata>')
})

test('wraps an HTML fragment in a page, and returns null for plain text', () => {
  // A "<" counts as markup only if a letter or "!" follows directly.
  expect(buildSandboxedAppHtml('a < b')).toBeNull()
  expect(buildSandboxedAppHtml(' <b>x</b> ')).toMatch(
    /^<!doctype html><html><head><meta http-equiv="Con[^>]*><meta charset="utf-8"><meta name="viewport" [^>]*><\/head><body><b>x<\/b><\/body><\/html>$/,
  )
})
