// An address that comes from outside could start anything on the phone: only these kinds are ever opened.

const invalidUrlError = (url: string) => new Error(`This isn't a valid web address: ${url.slice(0, 100)}`)

export function requireWebUrl(url: string): string {
  if (!/^https?:\/\//i.test(url)) throw invalidUrlError(url)
  return url
}

export function requireMailOrPhoneUrl(url: string): string {
  if (!/^(?:mailto|tel):/i.test(url)) throw invalidUrlError(url)
  return url
}
