// Files, their kinds, and git: what changed, and why git could not do something.
export const zh_files: Readonly<Record<string, string>> = {
  Image: '图片',
  Video: '视频',
  Audio: '音频',
  PDF: 'PDF',
  Document: '文档',
  Excel: 'Excel',
  Slides: '幻灯片',
  HTML: 'HTML',
  CSV: 'CSV',
  Markdown: 'Markdown',
  Text: '文本',
  Code: '代码',
  'Compressed file': '压缩包',
  File: '文件',
  Files: '文件',
  'Open file': '打开文件',
  'Open {title}': '打开 {title}',
  'Wrap lines': '自动换行',
  "Don't wrap lines": '不自动换行',

  "Git is not installed on this computer, so changes can't be viewed.":
    '这台电脑没有安装 Git，无法查看更改。',
  'This repository has no remote to push to. Add one on your computer first.':
    '这个仓库没有可推送的远程仓库，请先在电脑上添加。',
  'This branch and its remote have both moved on. Merge or rebase on your computer, then sync again.':
    '这个分支和远程都有新的提交。请先在电脑上合并或变基，再同步。',
  "This repository's remote is not on GitHub, so a pull request can't be opened from Tarn.":
    '这个仓库的远程不在 GitHub 上，无法从 Tarn 创建拉取请求。',
  'Pull requests need the GitHub CLI (gh) installed on your computer.':
    '创建拉取请求需要先在电脑上安装 GitHub CLI（gh）。',
  'Sign in to GitHub on your computer (gh auth login) to open pull requests.':
    '请先在电脑上登录 GitHub（运行 gh auth login），再创建拉取请求。',
  'Pull requests need the GitHub CLI signed in on your computer.':
    '创建拉取请求需要电脑上已登录的 GitHub CLI。',
  'Git could not do that.': 'Git 操作失败。',
  'This file can only be opened in another app.': '这个文件只能用其他应用打开。',
  'The rest of this file is too long to show here.': '文件其余部分过长，无法在此显示。',
  "Couldn't open this file": '无法打开这个文件',
  'Show preview': '显示预览',
  'Show source': '显示源码',
  'Open in…': '打开方式…',
  'No changes': '没有更改',
  'This diff is no longer available. Open it again from Changes.': '这份更改已不可用，请从“更改”中重新打开。',
}
