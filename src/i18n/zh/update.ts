// New versions of the app.
export const zh_update: Record<string, string> = {
  'App updates': '应用更新',
  'Check for updates': '检查更新',
  'Checking for updates...': '正在检查更新…',
  'Checking signed update feeds...': '正在检查已签名的更新源…',
  'Up to date': '已是最新版本',
  'You are already on the latest version.': '当前已是最新版本。',
  'Current version': '当前版本',
  'Tarn v{version} is available': 'Tarn v{version} 可以更新了',
  'Tap to review release notes and update.': '点按查看更新说明并更新。',
  'Update now': '立即更新',
  'Release notes': '更新说明',
  Verified: '已验证',
  'Downloading update...': '正在下载更新…',
  'Allow app installs': '允许安装应用',
  'Enable install permission for Tarn in system settings, then return here to finish installing.':
    '请在系统设置中允许 Tarn 安装应用，然后回到这里完成安装。',
  'Open system settings': '打开系统设置',
  'Install update': '安装更新',
  'Download and install': '下载并安装',
  'Download page': '下载页面',
  'Remind me later': '稍后提醒',
  'Retry check': '重新检查',
  "Can't get updates right now. Check this phone's internet connection.":
    '现在无法获取更新，请检查手机的网络连接。',
}
