// The smallest grammar: the word "info", and what every diagram may say about itself.
import type { AccessibleTexts } from '../../contract/definition.ts'
import {
  ACC_DESCR,
  ACC_TITLE,
  accDescrText,
  accTitleText,
  DIRECTIVE,
  keywordToken,
  NEWLINE,
  SINGLE_LINE_COMMENT,
  TITLE,
  titleText,
  WHITESPACE,
  YAML,
} from '../../reading/sharedTokens.ts'
import { tokenize } from '../../reading/tokenize.ts'
import { TokenParser } from '../../reading/tokenParser.ts'

export interface InfoModel extends AccessibleTexts {
  type: 'info'
  title?: string
}

const SHOW_INFO = keywordToken('showInfo')
const INFO = keywordToken('info')
/**
 * A token's position in this list is its kind number, which `kind` looks up and the parser
 * compares with.
 */
const INFO_TOKENS = [
  SHOW_INFO,
  INFO,
  ACC_DESCR,
  ACC_TITLE,
  TITLE,
  NEWLINE,
  WHITESPACE,
  YAML,
  DIRECTIVE,
  SINGLE_LINE_COMMENT,
]
const kind = (token: (typeof INFO_TOKENS)[number]) => INFO_TOKENS.indexOf(token)

export function parseInfo(text: string, frontMatterTitle?: string): InfoModel {
  const parser = new TokenParser(tokenize(text, INFO_TOKENS, 'info'), INFO_TOKENS, 'info')
  const skipLineBreaks = () => {
    while (parser.accept(kind(NEWLINE)));
  }
  skipLineBreaks()
  parser.expect(kind(INFO))
  skipLineBreaks()
  // The word is optional. Line breaks need skipping again only after it, as those before it are
  // already gone.
  if (parser.accept(kind(SHOW_INFO))) skipLineBreaks()

  let [title, accTitle, accDescr] = ['', '', '']
  // Kind -1 is the end of the input. A statement that occurs twice overwrites the earlier one, so
  // the last title wins.
  while (parser.kind !== -1) {
    if (parser.kind === kind(ACC_DESCR)) accDescr = accDescrText(parser.take())
    else if (parser.kind === kind(ACC_TITLE)) accTitle = accTitleText(parser.take())
    else if (parser.kind === kind(TITLE)) title = titleText(parser.take())
    else parser.fail('a title or the end of input')
    // Two statements on one line are an error.
    if (parser.kind !== -1 && parser.kind !== kind(NEWLINE)) parser.fail('a line break or the end of input')
    skipLineBreaks()
  }
  // The front matter title steps in if the text has no title or an empty one.
  title ||= frontMatterTitle ?? ''
  // Empty texts leave out their key. In the description, whitespace after a line break is dropped,
  // so continuation lines lose their indentation.
  return {
    type: 'info',
    ...(title && { title }),
    ...(accTitle && { accTitle: accTitle.trimStart() }),
    ...(accDescr && { accDescr: accDescr.replace(/\n\s+/g, '\n') }),
  }
}
