import { expect, test, vi } from 'vitest'

vi.mock('react-native-webview', () => ({ WebView: () => null }))
vi.mock('react-native', () => ({
  StyleSheet: { create: (styles: object) => styles },
}))
const { staysOn } = await import('./webFrame.tsx')

const served = { uri: 'http://desk:4310/api/local-preview/a/' }
const text = { html: '<p>x</p>' }

test.each([
  [served, 'http://desk:4310/other?x', true],
  [served, 'HTTP://DESK:4310/', true],
  [served, 'http://desk:43100/', false],
  [served, 'http://desk:4310@evil.io/', false],
  [served, 'http://desk:4310\\@evil.io/', true],
  [served, 'https://evil.io/', false],
  [served, 'tarn://pair?origin=x', false],
  [served, 'tel:1', false],
  [text, 'about:blank', true],
  [text, 'about:srcdoc', true],
  [text, 'data:text/html,<script>fetch("//evil.io")</script>', false],
  [text, 'http://desk:4310/', false],
])('%j may go to %s: %s', (page, url, may) => {
  expect(staysOn(page, url)).toBe(may)
})
