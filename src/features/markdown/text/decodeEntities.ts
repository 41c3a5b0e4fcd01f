// Decodes HTML entities such as "&amp;". The computer converts web pages and messages to texts that contain many of
// them.

const ENTITY = /&(?:#(\d{1,7})|#x([\da-f]{1,6})|([a-z]+));/gi
/** The entities that are common in prose. Others stay as they are written. */
const NAMED_ENTITIES = new Map(
  Object.entries({
    amp: '&',
    lt: '<',
    gt: '>',
    quot: '"',
    apos: "'",
    nbsp: '\u00a0',
    hellip: '…',
    mdash: '—',
    ndash: '–',
    lsquo: '‘',
    rsquo: '’',
    ldquo: '“',
    rdquo: '”',
    laquo: '«',
    raquo: '»',
    copy: '©',
    reg: '®',
    trade: '™',
    middot: '·',
    bull: '•',
    times: '×',
    deg: '°',
    euro: '€',
    pound: '£',
    sect: '§',
    larr: '←',
    rarr: '→',
    shy: '\u00ad',
  }),
)
const MAX_CODE_POINT = 0x10ffff

export function decodeEntities(text: string): string {
  if (!text.includes('&')) return text
  return text.replace(ENTITY, (entity, decimal?: string, hex?: string, name?: string) => {
    if (name) return NAMED_ENTITIES.get(name.toLowerCase()) ?? entity
    const code = decimal ? Number.parseInt(decimal, 10) : Number.parseInt(hex ?? '', 16)
    return code > 0 && code <= MAX_CODE_POINT ? String.fromCodePoint(code) : entity
  })
}
