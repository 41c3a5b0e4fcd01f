// Checks URLs that come from outside. On a phone, a URL can start any app, so only allow web pages, email addresses and
// phone numbers.

const invalidUrlError = (url: string) => new Error(`This isn't a valid web address: ${url.slice(0, 100)}`)

export function requireWebUrl(url: string): string {
  if (!/^https?:\/\//i.test(url)) throw invalidUrlError(url)
  return url
}

export function requireMailOrPhoneUrl(url: string): string {
  if (!/^(?:mailto|tel):/i.test(url)) throw invalidUrlError(url)
  return url
}
