// Parses packet diagrams. Each line is a field, such as "0-15: …", "16: …" or "+8: …".
import type { DiagramConfig } from '../../contract/options.ts'
import { readConfigNumber, readConfigSection } from '../../reading/config.ts'
import { HIDDEN_TOKENS, readStatements, skipLineBreaks } from '../../reading/diagramTexts.ts'
import {
  ACC_DESCR,
  ACC_TITLE,
  keywordToken,
  NEWLINE,
  STRING,
  TITLE,
  unquoteString,
  YAML,
} from '../../reading/sharedTokenDefinitions.ts'
import { type TokenDef, tokenize } from '../../reading/tokenize.ts'
import { TokenParser } from '../../reading/tokenParser.ts'
import { type PacketBlock, type PacketModel, splitFieldsIntoRows } from './packetDiagramModel.ts'

/**
 * The first six entries are addressed by position below, so new tokens belong after them. `INT`
 * allows no leading zeros.
 */
const PACKET_TOKENS: readonly TokenDef[] = [
  { name: 'packet-beta', pattern: 'packet-beta' },
  keywordToken('packet'),
  { name: '-', pattern: '-', longer: [YAML] },
  { name: '+', pattern: '+' },
  { name: ':', pattern: ':' },
  { name: 'INT', pattern: /0|[1-9][0-9]*(?!\.)/, first: '0123456789' },
  ACC_DESCR,
  ACC_TITLE,
  TITLE,
  STRING,
  NEWLINE,
  ...HIDDEN_TOKENS,
]
/**
 * Positions in `PACKET_TOKENS`. They must change together with the order there.
 */
const [PACKET_BETA, PACKET, MINUS, PLUS, COLON, INT] = [0, 1, 2, 3, 4, 5]

export function parsePacket(text: string, config: DiagramConfig, frontMatterTitle?: string): PacketModel {
  const parser = new TokenParser(tokenize(text, PACKET_TOKENS, 'packet'), PACKET_TOKENS, 'packet')
  const stringKind = parser.kindOf('STRING')
  const blocks: PacketBlock[] = []
  // Returns false if no field starts here, which leaves the token to `readStatements`. Once a
  // range was read, a missing colon or label is an error. Fields are collected in `blocks` as a
  // side effect, so the rows can only be made after `readStatements` has returned.
  const readField = () => {
    const range = readBitRange(parser)
    if (!range) return false
    parser.expect(COLON)
    blocks.push({ ...range, label: unquoteString(parser.expect(stringKind)) })
    return true
  }
  skipLineBreaks(parser)
  if (!parser.accept(PACKET_BETA)) parser.expect(PACKET)
  const texts = readStatements(parser, readField, 'a field, a title, or a line break', frontMatterTitle)
  // Rounded down because rows hold whole bits. It must stay at least 1: with 0, the end of each
  // row would be calculated as -1 and no field could ever end.
  const bitsPerRow = Math.floor(
    readConfigNumber(readConfigSection(config, 'packet'), 'bitsPerRow', 32, 1, 4096),
  )
  return { type: 'packet', ...texts, bitsPerRow, rows: splitFieldsIntoRows(blocks, bitsPerRow) }
}

/**
 * "+8" yields only `bits`, "16" only `start`, and "0-15" both `start` and `end`. What is left out
 * gets filled in when the fields are split into rows, where a missing start means the bit after
 * the previous field.
 */
function readBitRange(parser: TokenParser): Omit<PacketBlock, 'label'> | undefined {
  if (parser.accept(PLUS)) return { bits: Number(parser.expect(INT)) }
  if (parser.kind !== INT) return undefined
  const start = Number(parser.take())
  return parser.accept(MINUS) ? { start, end: Number(parser.expect(INT)) } : { start }
}
