// Apps, connectors, plugins and skills, and getting them connected.
export const zh_plugins: Readonly<Record<string, string>> = {
  Plugins: '插件',
  Connectors: '连接器',
  Skills: '技能',
  Connect: '连接',
  Connected: '已连接',
  'Connected apps': '已连接的应用',
  'What Tarn can use, for all chats on this computer': 'Tarn 在这台电脑的所有对话中都能使用',
  '{n} connected': '已连接 {n} 个',
  '{n} tool|{n} tools': '{n} 个工具',

  'Tarn found plugins that may help': 'Tarn 找到了可能有用的插件',
  'Developer: {name} · {description}': '开发者：{name} · {description}',
  'API key / credentials · Stored locally': 'API 密钥或凭据 · 仅保存在本地',
  'OAuth sign-in · Disconnect anytime in Settings': 'OAuth 登录 · 可随时在设置中断开',
  'Skill plugin · No account sign-in needed': '技能插件 · 无需登录账号',
  Install: '安装',
  'Installing…': '正在安装…',
  Installed: '已安装',
  'Not now': '暂不',
  Dismissed: '已忽略',
  'Continue after sign-in': '登录后继续',
  'Continuing…': '正在继续…',
  Resumed: '已继续',
  'Plugin id is required.': '缺少插件 ID。',
  'Unknown item': '未知内容',
  'Could not install plugin': '无法安装插件',
  'Could not continue task': '无法继续任务',
  "I've installed and connected {name}. Please continue with my request.":
    '我已经安装并连接了 {name}，请继续处理我的请求。',

  // The status of an item, and its actions
  'Turned off': '已关闭',
  Unavailable: '不可用',
  Disconnect: '断开连接',
  Uninstall: '卸载',
  'Remove connector': '移除连接器',
  'Signing in…': '正在登录…',
  'Action already in progress': '上一步操作还在进行中',

  // Kinds of items, and links
  'Tarn app': 'Tarn 应用',
  Connector: '连接器',
  'Custom connector': '自定义连接器',
  'Tarn plugin': 'Tarn 插件',
  Plugin: '插件',
  Skill: '技能',
  Documentation: '文档',
  Website: '官网',
  'Privacy policy': '隐私政策',
  'Terms of service': '服务条款',
  'Get an API key': '获取 API 密钥',
  'Create your OAuth app': '创建 OAuth 应用',

  // Categories
  Featured: '精选',
  'Everyday services': '生活服务',
  'Developer tools': '开发工具',
  Productivity: '效率',
  Communication: '沟通',
  'Data & analytics': '数据与分析',
  'Education & research': '教育与研究',
  'Business & operations': '商务与运营',
  Finance: '财务',
  Creativity: '创意',
  'Show all {n}': '显示全部 {n} 项',
  'Search apps and skills': '搜索应用和技能',

  // Notices about a list
  '{provider} plugins could not be listed on your computer.': '无法列出电脑上 {provider} 的插件。',
  'Sign in to Tarn on your computer with a mainland China phone number to add everyday services such as maps, rides and food orders.':
    '在电脑上用中国大陆手机号登录 Tarn，即可添加地图、打车、点餐等生活服务。',
  'Part of the list could not be loaded.': '部分列表无法加载。',
  'Sign in to Tarn on your computer to connect apps like Gmail, GitHub and Slack.':
    '在电脑上登录 Tarn，即可连接 Gmail、GitHub、Slack 等应用。',
  'Tarn apps need a Tarn account you sign in to. Sign in on your computer.':
    'Tarn 应用需要登录 Tarn 账号，请在电脑上登录。',
  'Tarn apps are not set up on this computer.': '这台电脑还没有设置 Tarn 应用。',
  'Tarn apps are unavailable right now.': 'Tarn 应用暂时不可用。',

  // Failures
  'Tarn could not reach {name}.': 'Tarn 无法连接到 {name}。',
  '{name} refused the connection.': '{name} 拒绝了连接。',
  '{name} did not answer as an MCP server.': '{name} 没有以 MCP 服务器的方式应答。',
  '{name} answered with an error (HTTP {status}).': '{name} 返回了错误（HTTP {status}）。',
  '{name} did not accept this key. Check that it is correct and enabled for its MCP service.':
    '{name} 不接受此密钥。请确认密钥正确，并已为其 MCP 服务启用。',
  '{name} needs your own OAuth app. Enter its client ID and secret.':
    '{name} 需要你自己的 OAuth 应用，请输入其客户端 ID 和密钥。',
  "{name} did not accept Tarn's sign-in request.": '{name} 不接受 Tarn 的登录请求。',
  '{name} did not offer a sign-in page.': '{name} 没有提供登录页面。',
  'You can connect up to {n} connectors.': '最多可连接 {n} 个连接器。',
  'Sign in to Tarn on your computer first.': '请先在电脑上登录 Tarn。',
  'Fill in the required fields first.': '请先填写必填项。',
  'Enter the API key first.': '请先输入 API 密钥。',
  "Enter your OAuth app's client ID and secret first.": '请先输入 OAuth 应用的客户端 ID 和密钥。',
  'Could not connect': '无法连接',
  'Could not change': '无法更改',
  'Could not disconnect': '无法断开连接',
  'Could not open link': '无法打开链接',
  "This isn't a valid web address.": '这不是网页地址。',
  'Reconnect this connector in Tarn on your computer.': '请在电脑上的 Tarn 中重新连接此连接器。',
  'Scan the QR code in the app to connect this plugin.': '请用对应的 App 扫码连接。',
  'Only plugins and skills can be turned on and off.': '只有插件和技能可以开启或关闭。',
  'Enter a marketplace URL or slug.': '请输入市场地址或标识。',
  'Marketplace name is required.': '缺少市场名称。',

  // Adding a connector
  'Add a connector': '添加连接器',
  'Server URL': '服务器地址',
  'Enter the server URL.': '请输入服务器地址。',
  'Enter a full URL, like https://mcp.example.com/mcp.': '请输入完整地址，例如 https://mcp.example.com/mcp。',
  'The URL is too long.': '地址太长。',
  'The URL must start with https://.': '地址必须以 https:// 开头。',
  'Remove the user name or password from the URL.': '请去掉地址中的用户名或密码。',
  "Use the server's public address.": '请使用服务器的公开地址。',
  'Use a shorter name (60 characters at most).': '名称太长，最多 60 个字符。',
  'Sign-in': '登录方式',
  Automatic: '自动',
  "No sign-in, or the server's own sign-in page in your browser.":
    '无需登录，或在浏览器中打开服务器自己的登录页面。',
  'API key or token': 'API 密钥或令牌',
  'Sent to the server as a bearer token, and kept on your computer.':
    '作为 Bearer 令牌发送给服务器，并保存在你的电脑上。',
  'My own OAuth app': '我自己的 OAuth 应用',
  'For servers that only sign in through an app you registered with them.':
    '适用于只允许通过你注册的应用登录的服务器。',
  'Enter the API key or token.': '请输入 API 密钥或令牌。',
  'This key is too long.': '密钥太长。',
  "Enter your OAuth app's client ID.": '请输入 OAuth 应用的客户端 ID。',
  'This client ID is too long.': '客户端 ID 太长。',
  'This client secret is too long.': '客户端密钥太长。',
  'API key': 'API 密钥',
  'Client ID': '客户端 ID',
  'Client secret': '客户端密钥',
  'Redirect URL for your OAuth app': 'OAuth 应用的重定向地址',
  'Copy redirect URL': '复制重定向地址',
  "If this server asks you to sign in, the sign-in finishes at your computer's own address, which this phone cannot open. Add it from Tarn on your computer instead.":
    '如果此服务器要求登录，登录会在电脑自己的地址上完成，而这部手机无法打开该地址。请改在电脑上的 Tarn 中添加。',
  'Finish signing in in your browser. This page updates when it is done.':
    '请在浏览器中完成登录，完成后此页面会自动更新。',
  'Open the sign-in page again': '再次打开登录页面',
  'Permissions and terms': '权限与条款',
  'When an agent uses a connector, its request goes to that server and the answer goes to the AI provider running the chat. Only add servers you trust. Your key or sign-in stays on your computer.':
    '智能体使用连接器时，请求会发送到该服务器，结果会提交给当前对话的 AI 服务商。请只添加你信任的服务器。密钥和登录信息保留在你的电脑上。',

  // The page of an item
  'This item is no longer available.': '该内容已不可用。',
  'The sign-in stopped working. Connect again to keep using it.': '登录已失效，请重新连接后继续使用。',
  'This item cannot be added from here.': '该内容无法在这里添加。',
  'This one needs setting up in Tarn on your computer first.': '此项目需要先在电脑上的 Tarn 中设置。',
  "This sign-in finishes at your computer's own address, which this phone cannot open. Connect it from Tarn on your computer.":
    '此登录会在电脑自己的地址上完成，而这部手机无法打开该地址。请在电脑上的 Tarn 中连接。',
  'Still needs a sign-in': '还需要登录',
  'Server address': '服务器地址',
  'Copy server address': '复制服务器地址',
  "This computer's Tarn can't list a server's tools yet. Update Tarn on the computer to see them.":
    '这台电脑上的 Tarn 还不能列出服务器的工具。更新电脑上的 Tarn 后即可查看。',
  '{action} {name}?': '{action}“{name}”？',
  'Agents on your computer will stop using it.': '电脑上的智能体将不再使用它。',
  'MCP server {name}': 'MCP 服务器 {name}',
  'Skill {name}': '技能 {name}',
  'App {name}': '应用 {name}',
  Tools: '工具',
  'What it adds': '包含内容',
  'What agents read': '智能体读到的说明',

  // In a chat
  'Add to this conversation': '添加到此对话',
  'Use in a chat': '在对话中使用',
  'Choose a conversation': '选择对话',

  // Descriptions of connectors
  'Query Postgres, manage projects, and deploy Edge Functions.':
    '查询 Postgres、管理项目并部署 Edge Functions。',
  'Manage projects and deployments, and read deployment logs.': '管理项目和部署，查看部署日志。',
  'Manage users, organizations, SSO, and AuthKit in your dashboard.': '管理用户、组织、单点登录和 AuthKit。',
  'Start Convex apps and get setup and scaling guidance.': '创建 Convex 应用，获取配置和扩展方面的指导。',
  'Build with Workers, KV, R2, and D1 on your account.': '在你的账号中使用 Workers、KV、R2 和 D1 进行开发。',
  'Search, read, and post in your workspace. Needs your own Slack app.':
    '在工作区中搜索、阅读和发布消息。需要你自己的 Slack 应用。',
  'Find, create, and update issues, projects, and comments.': '查找、创建和更新问题、项目与评论。',
  'Search, read, and edit pages and databases.': '搜索、阅读和编辑页面与数据库。',
  'Investigate errors, issues, and releases.': '排查错误、问题和版本。',
  'Work with customers, payments, and Stripe docs.': '处理客户、付款，并查阅 Stripe 文档。',
  'Manage serverless Postgres projects and branches.': '管理无服务器 Postgres 项目和分支。',
  'Work with Jira issues and Confluence pages.': '处理 Jira 问题和 Confluence 页面。',
  'Find, add, and complete tasks and projects.': '查找、添加和完成任务与项目。',
  'Query product analytics, feature flags, and errors.': '查询产品分析、功能开关和错误。',
  'Create, deploy, and manage Netlify sites.': '创建、部署和管理 Netlify 站点。',
  'Deploy and manage Railway projects and services.': '部署和管理 Railway 项目与服务。',
  'Manage Prisma Postgres databases and backups.': '管理 Prisma Postgres 数据库和备份。',
  'Search models, datasets, Spaces, and papers.': '搜索模型、数据集、Spaces 和论文。',
  'Search places, plan routes, check weather, and geocode addresses.':
    '搜索地点、规划路线、查天气，以及地址与坐标互转。',
  'Search places, plan routes, and geocode addresses.': '搜索地点、规划路线，以及地址与坐标互转。',
  'Estimate fares, book rides, and track drivers. Orders are real.':
    '预估车费、叫车、查看司机位置。订单是真实的。',
  'Browse menus and coupons, and place pickup or delivery orders.':
    '查看菜单和优惠券，下到店取餐或外送订单。',
  'Find stores and drinks, apply coupons, and place pickup orders.':
    '查找门店和饮品、使用优惠券、下自提订单。',
  'Create, read, edit, and search Tencent Docs, spreadsheets, slides, and knowledge bases.':
    '扫码或微信/QQ 一键授权，新建、读取、编辑和搜索腾讯文档、表格、幻灯片与知识库。',
}
