// Formats messages that comment on a quote, in Markdown that agents understand.

/** Puts the quote above the message. */
export function quoted(quote: string, message: string): string {
  const lines = quote.split('\n').map(line => `> ${line}`)
  return lines.join('\n') + (message && `\n\n${message}`)
}

/** Splits a text that `quoted` has created into the quote and the message, which may be empty. Null without a quote. */
export function separateQuoteFromMessage(text: string): { quote: string; message: string } | null {
  const [, quote, message = ''] = /^((?:> .*(?:\n|$))+)(?:\n([\s\S]+))?$/.exec(text) ?? []
  return quote ? { quote: quote.replace(/^> /gm, '').trim(), message } : null
}
