// A message that says something about a quote, in the way agents read it.

/** The quote stands above the message. */
export function quoted(quote: string, message: string): string {
  const lines = quote.split('\n').map(line => `> ${line}`)
  return lines.join('\n') + (message && `\n\n${message}`)
}

/** The same taken apart again; null for a message that only quotes, or doesn't. */
export function separateQuoteFromMessage(text: string): { quote: string; message: string } | null {
  const [, quote, message] = /^((?:> .*\n)+)\n([\s\S]+)$/.exec(text) ?? []
  return quote && message ? { quote: quote.replace(/^> /gm, '').trim(), message } : null
}
