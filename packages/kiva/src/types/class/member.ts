// Parses an attribute or method of a class.
import { genericTypeText } from '../../text/genericTypeText.ts'

type MemberType = 'method' | 'attribute'

/**
 * Matches an attribute whose type contains parentheses, such as "onClick: () => void". In "std::string name()" and
 * "decode<T: Item>(text)", the colons don't start the type of an attribute.
 */
const TYPED_ATTRIBUTE = /^~?[^(:<~]*:(?!:)/

/**
 * Matches the text after the parameters if a return type with parentheses may follow. In "decltype(x)::type get()" and
 * "operator() (int x)", the parameters follow later.
 */
const BEFORE_RETURN_TYPE = /\s*(?::(?!:)|[-=]>)|(?<!operator\(\))\s+\(/y

/**
 * Returns the positions of the parentheses around the parameters. These are the last ones, unless they belong to the
 * return type, as in "on(id): () => void" and "get(id) (User, error)".
 */
function findParameterList(line: string): [open: number, close: number] {
  const lastClose = line.lastIndexOf(')')
  const lastOpen = lastClose > 0 ? line.lastIndexOf('(', lastClose - 1) : -1
  let open = -1
  let depth = 0
  for (let at = 1; at < lastOpen; at++) {
    if (line[at] === '(' && depth++ === 0) open = at
    if (line[at] !== ')' || depth === 0 || --depth > 0) continue
    BEFORE_RETURN_TYPE.lastIndex = at + 1
    if (BEFORE_RETURN_TYPE.test(line)) return [open, at]
  }
  return [lastOpen, lastClose]
}

const isVisibility = (char: string | undefined) => char !== undefined && '#+~-'.includes(char)
const isClassifier = (char: string | undefined) => char === '$' || char === '*'

export class ClassMember {
  memberType: MemberType
  /** Name of a method, or the text of an attribute with its type, such as "int age". */
  id = ''
  /** One of "+", "-", "#" and "~", or empty. */
  visibility = ''
  /** "$" for static, "*" for abstract, or empty. */
  classifier = ''
  parameters = ''
  returnType = ''

  /** A member without a parameter list becomes an attribute, even if `memberType` is "method". */
  constructor(text: string, memberType: MemberType) {
    this.memberType = memberType
    if (memberType === 'attribute' || !this.parseMethod(text)) this.parseAttribute(text)
    // Keep one space after the visibility if the user wrote one, as in "+ name". If the last parameter is a function, as
    // in "on(done: () => void)", also keep the space before its parentheses.
    const start = this.id.startsWith(' ') ? ' ' : ''
    const end = this.memberType === 'method' && /[:,]\s+$/.test(this.id) ? ' ' : ''
    this.id = start + this.id.trim() + end
  }

  private parseMethod(text: string): boolean {
    for (const { 0: line, index: start } of text.matchAll(/.+/g)) {
      const [open, close] = findParameterList(line)
      if (open < 1 || TYPED_ATTRIBUTE.test(line)) continue
      const hasVisibility = open > 1 && isVisibility(line[0])
      this.visibility = hasVisibility ? line[0]! : ''
      this.id = line.slice(hasVisibility ? 1 : 0, open)
      this.parameters = line.slice(open + 1, close).trim()
      this.parseReturnType(text, start + close + 1)
      return true
    }
    this.memberType = 'attribute'
    return false
  }

  private parseReturnType(text: string, endOfParameters: number): void {
    const nextChar = text[endOfParameters]
    if (isClassifier(nextChar)) this.classifier = nextChar!
    const start =
      nextChar !== undefined && (isClassifier(nextChar) || /\s/.test(nextChar))
        ? endOfParameters + 1
        : endOfParameters
    // Remove a colon or an arrow before the return type. Many users write one, because the drawing shows a colon there.
    this.returnType = /^.*/
      .exec(text.slice(start))![0]
      .trim()
      .replace(/^(?::|[-=]>)\s*/, '')
    if (this.classifier || !isClassifier(this.returnType.at(-1))) return
    this.classifier = this.returnType.at(-1)!
    this.returnType = this.returnType.slice(0, -1)
  }

  private parseAttribute(text: string): void {
    const start = isVisibility(text[0]) ? 1 : 0
    const end = isClassifier(text.at(-1)) ? text.length - 1 : text.length
    this.visibility = text.slice(0, start)
    this.classifier = text.slice(end)
    this.id = text.slice(start, end)
  }

  getDisplayDetails(): { displayText: string } {
    let text = this.visibility + genericTypeText(this.id)
    if (this.memberType === 'method') {
      text += `(${genericTypeText(this.parameters.trim())})`
      if (this.returnType) text += ` : ${genericTypeText(this.returnType)}`
    }
    return { displayText: text.trim() }
  }
}
