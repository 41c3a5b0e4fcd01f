// The Chinese table: one file for each area, merged in this order. A later row wins over an earlier one.
import { zh_account } from './account'
import { zh_chat } from './chat'
import { zh_files } from './files'
import { zh_login } from './login'
import { zh_shared } from './shared'

const TABLES = [zh_files, zh_account, zh_login, zh_chat, zh_shared]

export const zh: ReadonlyMap<string, string> = new Map(TABLES.flatMap(table => Object.entries(table)))
