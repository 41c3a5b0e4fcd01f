// Titles for the tools of the built-in browser. A title is the same in every state of a call.

type BrowserTool = readonly [tool: string, title: string, chinese: string]

const CURRENT_TOOLS: readonly BrowserTool[] = [
  ['browser_status', 'Check browser status', '检查浏览器状态'],
  ['browser_tabs', 'List browser tabs', '查看浏览器标签页'],
  ['browser_open', 'Open browser tab', '打开浏览器标签页'],
  ['browser_navigate', 'Navigate browser tab', '在浏览器中打开网址'],
  ['browser_back', 'Go back in browser history', '返回上一个网页'],
  ['browser_forward', 'Go forward in browser history', '前进到下一个网页'],
  ['browser_reload', 'Reload browser page', '重新加载网页'],
  ['browser_resize', 'Resize browser viewport', '调整网页显示尺寸'],
  ['browser_screenshot', 'Capture browser screenshot', '截取网页画面'],
  ['browser_logs', 'Read browser diagnostics', '查看浏览器诊断信息'],
  ['browser_upload', 'Upload workspace files', '上传工作区文件'],
  ['browser_run', 'Run browser actions', '执行浏览器操作'],
  ['browser_webmcp_tools', 'Discover page WebMCP tools', '查找网页提供的 WebMCP 工具'],
  ['browser_webmcp_call', 'Call page WebMCP tool', '调用网页的 WebMCP 工具'],
  ['browser_close', 'Close browser tab', '关闭浏览器标签页'],
]

// Tools that occur only in older conversations.
const RETIRED_TOOLS: readonly BrowserTool[] = [
  ['browser_snapshot', 'Snapshot browser page', '获取网页快照'],
  ['browser_click', 'Click browser target', '点击网页元素'],
  ['browser_hover', 'Hover browser target', '将鼠标停在网页元素上'],
  ['browser_drag', 'Drag between browser targets', '拖动网页元素'],
  ['browser_type', 'Type into browser target', '在网页中输入文字'],
  ['browser_select', 'Select browser options', '选择网页中的选项'],
  ['browser_press', 'Press browser keys', '在网页中按键'],
  ['browser_scroll', 'Scroll browser page', '滚动网页'],
  ['browser_wait', 'Wait for browser condition', '等待网页就绪'],
  ['browser_evaluate', 'Evaluate browser expression', '在网页中运行脚本'],
]

const titlesByTool = (tools: readonly BrowserTool[]) => new Map(tools.map(([tool, title]) => [tool, title]))

/** Titles of the browser's current tools, by names without the prefix "tarn_". */
export const BROWSER_TOOL_TITLE_TABLE: ReadonlyMap<string, string> = titlesByTool(CURRENT_TOOLS)

/** Titles of the browser's current and former tools. */
export const BROWSER_HISTORY_TITLES: ReadonlyMap<string, string> = titlesByTool([
  ...CURRENT_TOOLS,
  ...RETIRED_TOOLS,
])

export const CHINESE_BROWSER_TOOL_TITLES: ReadonlyMap<string, string> = new Map(
  [...CURRENT_TOOLS, ...RETIRED_TOOLS].map(([, title, chinese]) => [title, chinese]),
)
