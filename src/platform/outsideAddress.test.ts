import { expect, test } from 'vitest'
import { links } from './links'
import { mailOrPhone, webAddress } from './outsideAddress'

test.each([
  'tel:+1',
  'javascript:alert(1)',
  'tarn://pair',
  ' https://a.example',
  'https:a.example',
  '',
  'file:///etc',
])('an address from outside opens nothing but web pages: %j', async url => {
  expect(() => webAddress(url)).toThrow()
  await expect(links.open(url)).rejects.toThrow("isn't a valid web address")
})

test('web pages, mail and phone numbers have their own way', () => {
  // Capitals are accepted, and the address comes back unchanged.
  expect(webAddress('HTTPS://a.example/x')).toBe('HTTPS://a.example/x')
  expect(mailOrPhone('mailto:a@b.example')).toBe('mailto:a@b.example')
  expect(() => mailOrPhone('https://a.example')).toThrow()
})
