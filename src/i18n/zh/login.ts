// Pairing with a computer, what can go wrong with it, and signing out.
export const zh_login: Readonly<Record<string, string>> = {
  "That is not Tarn's sign-in code.": '这不是 Tarn 的登录码。',
  "Can't reach your computer. Check that it is on with Tarn open, and that the phone is on the same network.":
    '连不上你的电脑。请确认电脑已开机并打开了 Tarn，而且手机在同一个网络里。',
  'This code was already used or has expired. Show a new one on your computer.':
    '这个登录码已经用过或已过期。请在电脑上显示一个新的。',
  'The computer refused the sign-in. Show a new code and try again.':
    '电脑拒绝了登录。请显示一个新的登录码再试。',
  'Could not restore the connection to Tarn. Sign in again.': '无法恢复与 Tarn 的连接，请重新登录。',
  'Sign-out is not finished. This phone is disconnected. Try signing out again before reopening Tarn.':
    '退出登录还没有完成。这部手机已断开连接。请先再次退出登录，然后再打开 Tarn。',
  'Pair this phone with your computer first.': '请先把这部手机与你的电脑配对。',
  "Your computer sent something this phone can't read. Update Tarn on it.":
    '电脑发来的内容这部手机读不了。请更新电脑上的 Tarn。',
  "This isn't available on this computer yet. Update Tarn on the computer to use it.":
    '这台电脑还不支持这个功能。更新电脑上的 Tarn 后即可使用。',
  'Move this phone to {host}?': '让这部手机改连 {host}？',
  'A link asks this phone to leave {name} and work with another computer. Go on only if the link is yours.':
    '有一个链接要让这部手机离开 {name}，改用另一台电脑。只有链接来自你自己时才继续。',
  'Move phone': '改连',
}
