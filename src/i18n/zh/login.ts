// Pairing with a computer, errors during pairing, and signing out.
export const zh_login: Readonly<Record<string, string>> = {
  "Your computer's AI agents, on your phone.": 'AI 智能体，随身可用',
  'Scan the pairing code on your computer to get started.': '扫描电脑上的配对码即可开始。',
  'Scan the code': '扫描配对码',
  'Paste a link instead': '改为粘贴链接',
  'Where is the code?': '配对码在哪里？',
  'On your computer, open Settings in Tarn and go to Connections.':
    '在电脑上打开 Tarn 的“设置”，进入“连接”。',
  'Choose Pair a device, then Create one-time pairing code.': '选择“配对设备”，再点按“创建一次性配对码”。',
  'Connecting…': '正在连接…',
  'Signing out…': '正在退出登录…',
  'Retry sign-out': '再次退出登录',
  'Back to saved chats': '返回已保存的对话',

  'Point the camera at the code on your computer': '将相机对准电脑上的配对码',
  'Scan from photo': '从照片中识别',
  'Paste link': '粘贴链接',
  Flashlight: '手电筒',
  'Flashlight on': '手电筒已打开',
  'Reading photo…': '正在识别照片…',
  'No QR code found in this photo.': '这张照片里没有二维码。',
  "Couldn't open the camera. Paste a link instead.": '无法打开相机，请改为粘贴链接。',
  "Couldn't open the camera. Paste a link or pick a photo instead.":
    '无法打开相机，请改为粘贴链接或选择照片。',
  'Allow camera access in your phone’s settings to scan the code.':
    '请在手机的设置中允许 Tarn 使用相机，以便扫描配对码。',

  'Paste a link': '粘贴链接',
  'Paste what you copied from Pair a device on your computer.': '粘贴从电脑的“配对设备”中复制的内容。',
  'Link from your computer': '电脑上的配对链接',
  Link: '链接',
  'Pair this phone': '配对这部手机',
  'Invalid pairing link': '配对链接无效',
  'Pairing failed': '配对失败',

  "That is not Tarn's sign-in code.": '这不是 Tarn 的配对码。',
  "Can't reach your computer. Check that it is on with Tarn open, and that the phone is on the same network.":
    '连不上你的电脑。请确认电脑已开机并打开了 Tarn，而且手机在同一个网络里。',
  'This code was already used or has expired. Show a new one on your computer.':
    '这个配对码已经用过或已过期，请在电脑上显示一个新的。',
  'The computer refused the sign-in. Show a new code and try again.':
    '电脑拒绝了配对。请显示一个新的配对码再试。',
  'Could not restore the connection to Tarn. Sign in again.': '无法恢复与 Tarn 的连接，请重新配对。',
  'Sign-out is not finished. This phone is disconnected. Try signing out again before reopening Tarn.':
    '退出登录还没有完成，这部手机已断开连接。请再次退出登录，然后再打开 Tarn。',
  'Pair this phone with your computer first.': '请先把这部手机与你的电脑配对。',
  'This phone is no longer paired with Tarn. Sign in again with a new code.':
    '这部手机已不再与 Tarn 配对，请用新的配对码重新配对。',

  'Pair this phone with {host}?': '让这部手机与 {host} 配对？',
  'This pairing request came from a link. Once paired, everything you write here is sent to that computer. Continue only if you got the link from your own computer.':
    '有一个链接要让这部手机使用这台电脑，之后你写的内容都会发到那里。只有链接来自你自己的电脑时才继续。',
  Pair: '配对',
  'Switch this phone to {host}?': '让这部手机改连 {host}？',
  'This pairing request came from a link. This phone will disconnect from {name} and pair with the new computer. Continue only if you got the link from your own computer.':
    '有一个链接要让这部手机离开 {name}，改用另一台电脑。只有链接来自你自己的电脑时才继续。',
  Switch: '改连',
}
