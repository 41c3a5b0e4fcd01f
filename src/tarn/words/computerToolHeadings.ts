// Headings for calls of the tools that view and control the user's computer: one each for a running, a completed and a
// failed call.
import { buildToolHeadings, type ToolHeadingsRow } from './buildToolHeadings'

// biome-ignore format: one tool per line keeps the table readable.
const ROWS: readonly ToolHeadingsRow[] = [
  ['tarn_computer_screenshot', 'taking a screenshot', 'took a screenshot', '截屏'],
  ['tarn_computer_get_state', 'reading the screen', 'read the screen', '查看屏幕内容'],
  ['tarn_computer_get_screen_size', 'measuring the screen', 'measured the screen', '获取屏幕尺寸'],
  ['tarn_computer_list_windows', 'listing windows', 'listed the windows', '查看窗口列表'],
  ['tarn_computer_list_apps', 'listing apps', 'listed the apps', '查看应用列表'],
  ['tarn_computer_verify_state', 'checking desktop state', 'checked desktop state', '检查桌面状态'],
  ['tarn_computer_zoom', 'zooming into a window', 'zoomed into a window', '放大查看窗口'],
  ['tarn_computer_get_accessibility_tree', 'listing apps and windows', 'listed apps and windows', '查看应用和窗口'],
  ['tarn_computer_get_cursor_position', 'reading the cursor position', 'read the cursor position', '获取鼠标位置'],
  ['tarn_computer_help', 'reading the Computer playbook', 'read the Computer playbook', '阅读电脑操作指南'],
  ['tarn_computer_click', 'clicking the desktop', 'clicked the desktop', '点击屏幕'],
  ['tarn_computer_move_cursor', 'moving the cursor', 'moved the cursor', '移动鼠标'],
  ['tarn_computer_drag', 'dragging on the desktop', 'dragged on the desktop', '在屏幕上拖动'],
  ['tarn_computer_scroll', 'scrolling the desktop', 'scrolled the desktop', '滚动屏幕'],
  ['tarn_computer_type_text', 'typing on the desktop', 'typed on the desktop', '输入文字'],
  ['tarn_computer_press_key', 'pressing a key', 'pressed a key', '按下按键'],
  ['tarn_computer_set_value', 'setting a field', 'set a field', '填写输入框'],
  ['tarn_computer_select_text', 'selecting text', 'selected text', '选中文字'],
  ['tarn_computer_perform_action', 'activating a control', 'activated a control', '操作界面控件'],
  ['tarn_computer_launch_app', 'opening an app', 'opened an app', '打开应用'],
  ['tarn_computer_activate_window', 'activating a window', 'activated a window', '切换窗口'],
  ['tarn_computer_set_window_frame', 'moving or resizing a window', 'moved or resized a window', '调整窗口位置或大小'],
  ['tarn_computer_invoke_menu', 'invoking a menu item', 'invoked a menu item', '选择菜单项'],
  ['tarn_computer_kill_app', 'force-quitting an app', 'force-quit an app', '强制退出应用'],
  ['tarn_computer_set_window_minimized', "changing a window's visibility", "changed a window's visibility", '显示或隐藏窗口'],
  ['tarn_computer_set_app_visibility', "changing an app's visibility", "changed an app's visibility", '显示或隐藏应用'],
  ['tarn_computer_wait', 'waiting for the desktop', 'waited for the desktop', '等待桌面响应'],
  ['tarn_computer_read_clipboard', 'reading the clipboard', 'read the clipboard', '读取剪贴板'],
  ['tarn_computer_write_clipboard', 'writing to the clipboard', 'wrote to the clipboard', '写入剪贴板'],
  ['tarn_computer_paste', 'pasting text', 'pasted text', '粘贴文字'],
  ['tarn_computer_run', 'running a desktop sequence', 'ran a desktop sequence', '执行一组桌面操作'],
  ['tarn_computer_inspect', 'inspecting the computer', 'inspected the computer', '检查电脑状态'],
  ['tarn_computer_spaces', 'inspecting desktop Spaces', 'inspected desktop Spaces', '查看桌面空间'],
  ['tarn_computer_browser_state', 'reading the browser page', 'read the browser page', '查看浏览器中的网页'],
  ['tarn_computer_browser_prepare', 'preparing a browser', 'prepared a browser', '准备浏览器'],
  ['tarn_computer_browser_navigate', 'opening a browser page', 'opened a browser page', '在浏览器中打开网页'],
  ['tarn_computer_browser_click', 'clicking in the browser', 'clicked in the browser', '在浏览器中点击'],
  ['tarn_computer_browser_type', 'typing in a browser field', 'typed in a browser field', '在网页中输入文字'],
  ['tarn_computer_browser_dialog', 'handling a browser dialog', 'handled a browser dialog', '处理浏览器弹窗'],
  ['tarn_computer_browser_upload', 'attaching files in the browser', 'attached files in the browser', '在浏览器中添加文件'],
  ['tarn_computer_browser_download', 'downloading a file', 'downloaded a file', '下载文件'],
  ['tarn_computer_browser_pointer', 'using the pointer in the browser', 'used the pointer in the browser', '在浏览器中操作鼠标'],
  ['tarn_computer_browser_press', 'pressing Enter in the browser', 'pressed Enter in the browser', '在浏览器中按回车键'],
]

/**
 * Built once, when the module loads, so that both languages come from the same rows and keep their
 * order. The row of "tarn_computer_click" gives "Tarn is clicking the desktop", "Tarn clicked the
 * desktop" and "Tarn couldn't finish clicking the desktop", and in Chinese "正在点击屏幕", "已点击屏幕" and
 * "无法点击屏幕". The running phrase has to fit after both "is" and "couldn't finish", since no row here
 * has its own phrase for failures. Each Chinese phrase has to fit after all three prefixes. A
 * tool's name may occur only once: with a second row, the later headings would replace the earlier
 * ones without an error.
 */
export const COMPUTER_TOOL_HEADINGS = buildToolHeadings(ROWS)

/** Headings of all computer tools by their full names, such as "tarn_computer_click", in table order. */
export const TARN_COMPUTER_TOOL_PRESENTATIONS = COMPUTER_TOOL_HEADINGS.en
