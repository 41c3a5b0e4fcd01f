// Everything around a chat: starting one, the menu, search, reasoning effort and permissions.
import { COMPOSER_WORDS, EFFORT_WORDS, phoneWord } from '../localizedLabels'

/**
 * Maps English interface texts to Chinese ones; `zh.ts` merges this table into one map, where a
 * key repeated in a later table would silently replace the entry here. Effort names and the
 * composer prompt come from the shared word lists, so their wording is changed there, not here.
 * Medium and the prompt go through `phoneWord`, while the other levels read `.zh` directly. These
 * values are read once, when the module loads. Placeholders keep their names in translation: `{m}m
 * {s}s` becomes `{m} 分钟 {s} 秒`.
 */
export const zh_simple: Readonly<Record<string, string>> = {
  'New chat': '新对话',
  'Start a new chat with this account?': '用这个账号开始新对话？',
  'This chat keeps its current account. Your draft will move to the new chat.':
    '当前对话保留原来的账号。你在这里写的内容会一起带过去。',
  Menu: '菜单',
  'Menu, new replies': '菜单，有新回复',
  'Close sidebar': '关闭侧边栏',
  'Start the chat in…': '选择开始对话的文件夹',
  'Choose project': '选择文件夹',
  'No project': '不使用文件夹',

  'Reconnecting…': '正在重新连接…',
  "Can't reach your computer. Showing what's saved.": '连不上你的电脑，现在显示的是已保存的内容。',
  'Update Tarn on your computer to use this phone app.': '请更新电脑上的 Tarn，再使用手机应用。',
  'Pair again': '重新配对',

  Permissions: '权限',
  'Full access': '完全访问',

  'How hard to think': '思考强度',
  'Uses limits faster': '额度消耗更快',
  Minimal: EFFORT_WORDS.minimal.zh,
  Low: EFFORT_WORDS.low.zh,
  Medium: phoneWord(EFFORT_WORDS.medium, 'zh'),
  High: EFFORT_WORDS.high.zh,
  'Extra high': EFFORT_WORDS.xhigh.zh,
  Max: EFFORT_WORDS.max.zh,
  Ultra: EFFORT_WORDS.ultra.zh,
  'Ask Tarn anything…': phoneWord(COMPOSER_WORDS.askAnything, 'zh'),

  '{n}s': '{n} 秒',
  '{m}m {s}s': '{m} 分钟 {s} 秒',
  '{n} min': '{n} 分钟',

  'Use computer default': '使用电脑的默认设置',
  'Pin as primary assistant': '设为主助手',
  'Unpin primary assistant': '取消主助手',
  'Your Tarnbots live here': '你的助手都在这里',
  'No matching assistants': '没有匹配的助手',
  'No models match.': '没有匹配的模型。',
  'No models from this provider yet.': '这个智能体还没有模型。',
  Transcript: '对话记录',
  'Collapse tool calls': '折叠工具调用',
}
