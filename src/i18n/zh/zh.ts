// The Chinese texts, with one file for each area. A text that several areas use is in only one of the files.
//
// The app's own terms: chat, session and thread are 对话, an agent is 智能体, a Tarnbot is a Tarnbot or 助手, the pairing code
// is 配对码. "Projects" are the computer's folders, 文件夹; coordinated ones are 项目.
import { zh_account } from './account'
import { zh_automations } from './automations'
import { zh_browsing } from './browsing'
import { zh_chat } from './chat'
import { zh_composer } from './composer'
import { zh_drawer } from './drawer'
import { zh_files } from './files'
import { zh_hubs } from './hubs'
import { zh_login } from './login'
import { zh_media } from './media'
import { zh_phone } from './phone'
import { zh_plugins } from './plugins'
import { zh_remote } from './remote'
import { zh_remoteScreen } from './remoteScreen'
import { zh_schedules } from './schedules'
import { zh_shared } from './shared'
import { zh_shell } from './shell'
import { zh_simple } from './simple'
import { zh_space } from './space'
import { zh_tarnbot } from './tarnbot'
import { zh_update } from './update'

/** All tables, by the name of their file. */
export const CHINESE_TEXTS_BY_AREA: Readonly<Record<string, Readonly<Record<string, string>>>> = {
  tarnbot: zh_tarnbot,
  plugins: zh_plugins,
  files: zh_files,
  browsing: zh_browsing,
  automations: zh_automations,
  schedules: zh_schedules,
  account: zh_account,
  login: zh_login,
  simple: zh_simple,
  update: zh_update,
  shell: zh_shell,
  phone: zh_phone,
  chat: zh_chat,
  composer: zh_composer,
  media: zh_media,
  remote: zh_remote,
  remoteScreen: zh_remoteScreen,
  space: zh_space,
  hubs: zh_hubs,
  drawer: zh_drawer,
  shared: zh_shared,
}

export const zh: ReadonlyMap<string, string> = new Map(
  Object.values(CHINESE_TEXTS_BY_AREA).flatMap(Object.entries<string>),
)
