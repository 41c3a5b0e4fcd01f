// Time zones that were renamed. Whether a device reports the old or the new name depends on its JavaScript engine.
const RENAMED_ZONES: ReadonlyMap<string, string> = new Map([
  ['Africa/Asmera', 'Africa/Asmara'],
  ['America/Buenos_Aires', 'America/Argentina/Buenos_Aires'],
  ['America/Catamarca', 'America/Argentina/Catamarca'],
  ['America/Coral_Harbour', 'America/Atikokan'],
  ['America/Cordoba', 'America/Argentina/Cordoba'],
  ['America/Godthab', 'America/Nuuk'],
  ['America/Indianapolis', 'America/Indiana/Indianapolis'],
  ['America/Jujuy', 'America/Argentina/Jujuy'],
  ['America/Louisville', 'America/Kentucky/Louisville'],
  ['America/Mendoza', 'America/Argentina/Mendoza'],
  ['Asia/Calcutta', 'Asia/Kolkata'],
  ['Asia/Katmandu', 'Asia/Kathmandu'],
  ['Asia/Rangoon', 'Asia/Yangon'],
  ['Asia/Saigon', 'Asia/Ho_Chi_Minh'],
  ['Atlantic/Faeroe', 'Atlantic/Faroe'],
  ['Etc/UTC', 'UTC'],
  ['Europe/Kiev', 'Europe/Kyiv'],
  ['Pacific/Enderbury', 'Pacific/Kanton'],
  ['Pacific/Ponape', 'Pacific/Pohnpei'],
  ['Pacific/Truk', 'Pacific/Chuuk'],
])

/**
 * A name that isn't in the map, such as one that is already current, comes back as it is. The
 * lookup is done once and not repeated, so a name on the right of the table must not also be a key
 * on the left.
 */
const currentName = (zone: string) => RENAMED_ZONES.get(zone) ?? zone

/**
 * Both names are made current first, so "Asia/Calcutta" equals "Asia/Kolkata". Only names are
 * compared, not offsets.
 */
export const isSameTimeZone = (firstZoneName: string, secondZoneName: string): boolean =>
  currentName(firstZoneName) === currentName(secondZoneName)
