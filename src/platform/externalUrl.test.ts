/*
 * Checks that only http and https addresses count as web pages, and that `linkingApi.open` refuses
 * the same bad inputs as `requireWebUrl`. An accepted address comes back exactly as given, even
 * with its scheme in capitals.
 */
import { expect, test } from 'vitest'
import { requireMailOrPhoneUrl, requireWebUrl } from './externalUrl'
import { linkingApi } from './linkingApi'

test.each([
  'tel:+1',
  'javascript:alert(1)',
  'tarn://pair',
  ' https://a.example',
  'https:a.example',
  '',
  'file:///etc',
])('%j can’t be opened as a web page', async url => {
  expect(() => requireWebUrl(url)).toThrow()
  await expect(linkingApi.open(url)).rejects.toThrow("isn't a valid web address")
})

test('web URLs are kept unchanged, and mail and phone URLs have their own check', () => {
  expect(requireWebUrl('HTTPS://a.example/x')).toBe('HTTPS://a.example/x')
  expect(requireMailOrPhoneUrl('mailto:a@b.example')).toBe('mailto:a@b.example')
  expect(() => requireMailOrPhoneUrl('https://a.example')).toThrow()
})
