// References such as "#quot;" and "&amp;" in diagram text.
import { notYet } from '../contract/notYet.ts'

/** The characters that the references in a label stand for. */
export const decodeEntities: (text: string) => string = notYet('decodeEntities')
