// Skills for notes, knowledge bases and cloud drives.
import { PRESENTING_RESULTS_SECTION, type SkillDescriptionAndBody } from './skillText'

/**
 * All four entries work without a Tarn connector, so none adds the troubleshooting section. That
 * includes `yuque`: it does use an MCP server, but one that the user starts and gives a token.
 * Some facts are repeated in the `requirements` and `zhRequirements` of the service table and must
 * change there too, such as the minimum version 3.9.0 of `bdpan` and the install command of
 * `wpsnote-cli`. The steps protect content that can't easily be restored: the original of a note
 * is kept before an edit, a Yuque document is read again before it's updated, and a batch rename
 * starts with a table of old and new names.
 */
export const NOTE_TAKING_SERVICE_SKILLS: Readonly<Record<string, SkillDescriptionAndBody>> = {
  wps_note: {
    description:
      '用 WPS 笔记官方 wpsnote-cli 读写、搜索、整理和排版云端笔记。Use when the user wants to read, write, search, organize or format notes in WPS Notes.',
    body: `# WPS 笔记（官方 wpsnote-cli）

通过用户电脑上的官方命令行工具 \`wpsnote-cli\` 操作云端笔记，不需要打开桌面端。

## 准备和登录

1. 确认工具已经安装。没有安装时，请用户同意后运行 \`npm i -g wpsnote-cli\`。
2. 运行 \`wpsnote-cli --help\` 查看子命令。
3. 登录失效时启动登录，请用户在浏览器里扫码。

## 常用流程

- **搜索和阅读**：按关键词找到笔记，先给标题和摘要，再读全文。
- **写笔记**：先写好标题和结构，再一次写入，最后读回来检查。
- **导入**：把文件或网页整理成笔记，保留来源链接。
- **整理和排版**：统一标题层级、列表和标签，不改变原意。

## 注意

- 修改已有笔记前先留一份原文，只改需要改的部分。
- 删除、合并和批量移动之前，列出受影响的笔记，得到明确同意。
- 笔记常有私人内容：只读和任务有关的，不转发。

${PRESENTING_RESULTS_SECTION}`,
  },

  yuque: {
    description:
      '用语雀官方 MCP 服务检索、阅读、新建和更新知识库文档。Use when the user wants to search, read, create or update documents in a Yuque knowledge base.',
    body: `# 语雀（官方 yuque-mcp-server）

通过语雀官方开源的 MCP 服务 \`yuque-mcp-server\` 操作知识库。能看到什么取决于 Token 的权限。

## 准备和登录

1. 确认电脑上有 Node.js，并且 MCP 服务已按它自己的说明启动。
2. Token 由用户在语雀的「账户设置 · Token」页面创建。团队知识库要用团队 Token。只读任务用只读权限就够了。
3. Token 通过 Tarn 的密钥卡片或环境变量传入，不要让用户贴在对话里，也不要写进文件。

## 常用流程

1. 检索：先确定知识库，再按关键词搜索，列出标题和更新时间。
2. 阅读：回答时引用文档标题和链接，分清原文和你的总结。
3. 新建：商定知识库、目录位置和标题，写完后给出链接。
4. 更新：先读最新版本，说明改动，得到同意后再写，避免盖掉别人刚写的内容。

## 注意

- 团队文档的删除、移动和公开范围，必须单独确认。
- 提示没有权限时，说明缺少哪种权限，由用户决定要不要换 Token。

${PRESENTING_RESULTS_SECTION}`,
  },

  baidu_netdisk: {
    description:
      '用百度网盘官方 bdpan 命令行工具上传、下载、转存、分享、搜索并读取文件。Use when the user wants to find, read, upload, download, transfer or share files in Baidu Netdisk.',
    body: `# 百度网盘（官方 bdpan CLI）

通过用户电脑上的百度网盘官方技能和命令行工具 \`bdpan\`（3.9.0 或更高版本）操作网盘。

## 准备和登录

1. 确认工具已经安装，版本不低于 3.9.0。没有安装时，请用户按百度网盘官方代码仓库里的命令添加。
2. 运行 \`bdpan --help\`，按它列出的子命令操作。
3. 登录失效时启动授权，请用户扫码或在浏览器里确认。

## 常用流程

- **搜索和阅读**：按文件名或目录查找，需要时直接读取正文，不必先下载。
- **下载**：先看大小和电脑剩余空间，说明保存到哪里。
- **上传**：确认目标目录；有同名文件时，问清是覆盖还是另存。
- **转存**：打开分享链接，列出内容，选好再存。
- **分享**：说明分享的是哪些文件、有效期和提取码，同意后再创建链接。

## 注意

- 删除、覆盖、移动和公开分享之前，必须得到明确同意。
- 大文件耗时较长，说明进度。中断后先检查已完成的部分再继续。
- 下载来的程序和脚本不要直接运行。
- 不要打印或转发授权凭证。

${PRESENTING_RESULTS_SECTION}`,
  },

  quark_drive: {
    description:
      '用夸克网盘官方命令行工具存储、下载、转存、分享、批量重命名和总结文件。Use when the user wants to find, store, download, share, rename or summarize files in Quark Drive.',
    body: `# 夸克网盘（官方 CLI / 技能）

通过用户电脑上的夸克网盘官方命令行工具或技能操作网盘文件。

## 准备和登录

1. 确认官方工具或技能已经安装。没有安装时，请用户按夸克官方代码仓库里的命令添加。
2. 先读它自己的帮助或说明，只用其中列出的命令。
3. 授权失效时，请用户用夸克 App 扫码。

## 常用流程

- **找文件**：按名称或目录搜索，列出大小和修改时间。
- **存取**：下载前看剩余空间，上传前确认目录。
- **转存和分享**：先列出内容，再选择；分享前说明有效期和谁能看到。
- **批量重命名**：先给出「原名 → 新名」的完整对照表，同意后再执行，并保留对照表以便改回。
- **问答和总结**：针对用户选中的文件回答，注明来自哪一份。

## 注意

- 删除、覆盖和批量改名之前，必须得到明确同意。先改一个试试，再做其余的。
- 下载来的程序和脚本不要直接运行。
- 不要打印或转发授权凭证。

${PRESENTING_RESULTS_SECTION}`,
  },
}
