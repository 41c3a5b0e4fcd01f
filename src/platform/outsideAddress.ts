// An address that comes from outside could start anything on the phone: only these kinds are ever opened.

const refused = (url: string) => new Error(`This isn't a valid web address: ${url.slice(0, 100)}`)

export function webAddress(url: string): string {
  if (!/^https?:\/\//i.test(url)) throw refused(url)
  return url
}

export function mailOrPhone(url: string): string {
  if (!/^(?:mailto|tel):/i.test(url)) throw refused(url)
  return url
}
