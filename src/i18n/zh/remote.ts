// Watching and controlling the computer's screen and the agent's browser.
export const zh_remote: Readonly<Record<string, string>> = {
  'Computer screen': '电脑屏幕',
  'Agent browser': '智能体浏览器',
  Esc: 'Esc',
  Ctrl: 'Ctrl',
}
