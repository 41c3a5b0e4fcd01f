// The third-party services that a computer can install, in display order. Check their URLs before each release, because
// the services may change them.
export interface TarnServicePlugin {
  /** Identifies the service. The id of its `AppItem` is "service:" followed by this id. */
  id: string
  /** The connector preset that provides the service's name, texts and URLs. */
  connectorPresetId: string | null
  /** "all" if the service is offered everywhere, "cn" if it is offered only in China. Defaults to "cn". */
  region?: 'all' | 'cn'
  /** "qr" means that the user signs in by scanning a code with the service's own app. */
  authKind?: 'qr'
  /**
   * Missing when `presetService` is called without its third argument. That's so for the three map
   * services, `didi` and `mcdonalds_cn`; `tencent_docs` passes "Productivity", and the entries
   * written out in full each set their own. Code that groups services by category has to cope with
   * undefined.
   */
  category?: ServiceCategory
  /**
   * The only value besides leaving it out is "catalog", and only `douyin` sets it. Another section
   * would first have to be added to this type.
   */
  directorySection?: 'catalog'
  /** Defaults to "Tarn". */
  developerName?: string
  /** Not translated: the name is in the service's own language. */
  name?: string
  /**
   * In English and meant for people, unlike the `description` of a skill, which tells agents when
   * to use it. Entries without a connector preset write their own; entries made by `presetService`
   * leave it out because the preset provides the texts. The type doesn't enforce this, so an entry
   * with neither a preset nor a description would still compile.
   */
  description?: string
  /**
   * The Chinese counterpart of `description`. Each entry in the table that has one has the other,
   * but both are optional, so the compiler won't report a missing translation. The two aren't word
   * for word the same: for `luckin`, only the Chinese text says that a sign-in lasts one month.
   */
  zhDescription?: string
  /**
   * A full URL with its scheme, written out by hand. It can't be derived from `iconHost`, because
   * the two hosts differ for some services, among them `lark`, `dingtalk`, `wecom` and
   * `alipay_aipay`. Entries based on a preset leave it out, since the preset provides the URLs.
   */
  docsUrl?: string
  /**
   * A bare host name without scheme or path, because `siteIcon` puts the scheme in front of it and
   * the path behind it. It may be set without `iconUrl`: `taobao` gives only the host, so code
   * that reads an entry can't take one as proof of the other.
   */
  iconHost?: string
  /**
   * The full address of the icon. In this table it comes only from `siteIcon`, so it agrees with
   * `iconHost` wherever it's present. It's undefined for `taobao` and for the entries made by
   * `presetService`.
   */
  iconUrl?: string
  /** What the user needs before the service works. */
  requirements: string | null
  /**
   * The Chinese counterpart of `requirements`. That field must be given, if only as null, but this
   * one may be left out, as `presetService` does when it sets `requirements` to null. Where both
   * are present they may differ in detail: for `alipay_aipay`, only the Chinese text adds that
   * collecting payments needs a merchant account. Install commands appear in both languages and
   * often in the skill's body as well, so a changed command has to be updated in each of these
   * places.
   */
  zhRequirements?: string
  /**
   * The type is the literal `true`, so a service is marked by setting this and left unmarked by
   * omitting it; `false` doesn't compile. Only `taobao` is marked. Its entry still stands in the
   * table with all its texts, so code that goes through the table meets it like the others and has
   * to check this field itself.
   */
  unlisted?: true
  /** The skill that the service installs. Its text is in `serviceSkills`. */
  skillName: string
}

/**
 * A closed set, so a misspelled category in an entry or in a call of `presetService` fails to
 * compile. The values are ordinary strings at run time, and changing one means changing every
 * entry that uses it. "Travel" is wider than its name: besides `flyai` it holds `luckin`,
 * `meituan_paotui` and `taobao`. "Finance" and "Education & Research" have one service each,
 * `alipay_aipay` and `weread`.
 */
export type ServiceCategory = 'Entertainment' | 'Travel' | 'Productivity' | 'Education & Research' | 'Finance'

/** Creates the table entry of a service that is based on the connector preset with the same ID. */
const presetService = (id: string, skillName: string, category?: ServiceCategory): TarnServicePlugin => ({
  id,
  connectorPresetId: id,
  requirements: null,
  skillName,
  ...(category && { category }),
})

/**
 * Returns both icon fields from one host, so that they can't drift apart; entries spread the
 * result among their own fields. The host must come without a scheme or a trailing slash, since
 * both are added here, and the site must serve its icon as favicon.ico at the root over https. For
 * a site that keeps its icon elsewhere, set the two fields by hand or put an `iconUrl` after the
 * spread, because the later property wins.
 */
const siteIcon = (iconHost: string) => ({ iconHost, iconUrl: `https://${iconHost}/favicon.ico` })

/**
 * There are two kinds of entries. `presetService` makes the short ones, whose `id` doubles as the
 * id of the connector preset, so renaming one breaks the link to its preset. The others have a
 * null preset and must bring their own name, texts and icon. Each `id` is also a key in one of the
 * skill records, while `skillName` is a separate name that usually differs from it, as with `didi`
 * and `didi-ride`. Only `douyin` sets `region` and `authKind`; the rest fall back to "cn". The
 * array is built as the module loads, so `presetService` and `siteIcon`, being constants, must be
 * defined above it.
 */
export const SERVICE_PLUGIN_TABLE: readonly TarnServicePlugin[] = [
  {
    id: 'douyin',
    connectorPresetId: null,
    region: 'all',
    authKind: 'qr',
    category: 'Entertainment',
    directorySection: 'catalog',
    developerName: 'Douyin',
    name: '抖音',
    description:
      'Search Douyin videos and creators, analyze posts and comments, publish videos, and manage your Douyin AI avatar.',
    zhDescription: '搜索抖音视频与创作者、分析作品与评论、投稿发布并管理抖音 AI 分身。',
    docsUrl: 'https://open.douyin.com/',
    ...siteIcon('www.douyin.com'),
    requirements:
      'Sign in by scanning a QR code with the Douyin app. Tarn installs the official Douyin CLI automatically.',
    zhRequirements: '用抖音 App 扫码登录即可，Tarn 会自动安装抖音官方命令行工具。',
    skillName: 'douyin-open-cli',
  },
  presetService('amap', 'amap-maps'),
  presetService('baidu_maps', 'baidu-maps'),
  presetService('tencent_maps', 'tencent-maps'),
  presetService('didi', 'didi-ride'),
  presetService('mcdonalds_cn', 'mcdonalds-cn-order'),
  {
    id: 'luckin',
    connectorPresetId: null,
    category: 'Travel',
    name: '瑞幸咖啡',
    description:
      'Find stores and drinks, apply coupons, and place pickup orders via the official Luckin CLI.',
    zhDescription: '用瑞幸官方 CLI 查找门店和饮品、自动用券并下自提订单（登录态保留 1 个月）。',
    docsUrl: 'https://www.lkcoffee.com/',
    ...siteIcon('www.lkcoffee.com'),
    requirements:
      "Needs the official Luckin CLI on this computer. You'll find the install command on Luckin's website. Then sign in with your phone number.",
    zhRequirements: '需要先在电脑上安装瑞幸官方命令行工具，安装命令以瑞幸官方页面为准；装好后用手机号登录。',
    skillName: 'luckin-coffee-order',
  },
  {
    id: 'meituan_paotui',
    connectorPresetId: null,
    category: 'Travel',
    name: '美团跑腿',
    description:
      'Order Meituan Paotui riders for pickup/delivery, errands, buying items, and queuing with QR-code sign-in.',
    zhDescription: '美团 App 扫码授权，呼叫美团跑腿帮取送、帮买、餐厅/医院取号和同城帮忙。',
    docsUrl: 'https://www.meituan.com/',
    ...siteIcon('www.meituan.com'),
    requirements:
      'Needs the official Meituan Paotui skill installed and authorized by scanning a QR code in the Meituan app.',
    zhRequirements: '需要安装美团跑腿官方技能，并用美团 App 扫码授权。',
    skillName: 'meituan-paotui',
  },
  {
    id: 'flyai',
    connectorPresetId: null,
    category: 'Travel',
    name: '飞猪旅行',
    description: 'Search flights, trains, hotels, and attractions with Fliggy, with booking links.',
    zhDescription: '用飞猪搜索机票、火车票、酒店和景点，并给出预订链接。',
    docsUrl: 'https://www.fliggy.com/',
    ...siteIcon('www.fliggy.com'),
    requirements: 'Needs the FlyAI CLI on this computer: npm i -g @fly-ai/flyai-cli',
    zhRequirements: '需要先在电脑上安装 FlyAI 命令行工具：npm i -g @fly-ai/flyai-cli',
    skillName: 'flyai-travel',
  },
  {
    id: 'taobao',
    connectorPresetId: null,
    category: 'Travel',
    name: '淘宝',
    description:
      'Search products, add to your cart, check orders, and message sellers in Taobao. Asks before every change and never pays.',
    zhDescription: '在淘宝搜索商品、加入购物车、查看订单、联系卖家。每次改动前都会先询问，且不会付款。',
    docsUrl: 'https://www.taobao.com/',
    iconHost: 'www.taobao.com',
    requirements:
      'Needs the Taobao desktop app signed in on this computer. The first time, your agent asks you to install a small command-line helper.',
    zhRequirements: '需要电脑上已登录淘宝桌面版。第一次使用时，智能体会请你安装一个小的命令行助手。',
    unlisted: true,
    skillName: 'taobao-shopping',
  },
  presetService('tencent_docs', 'tencent-docs', 'Productivity'),
  {
    id: 'lark',
    connectorPresetId: null,
    category: 'Productivity',
    name: '飞书',
    description:
      'Operate Feishu/Lark messages, docs, Bitable, spreadsheets, calendar, mail, tasks, and meetings via the official lark-cli.',
    zhDescription:
      '用飞书官方开源 lark-cli 操作消息、云文档、多维表格、日历、邮箱、任务与会议（支持扫码登录）。',
    docsUrl: 'https://open.feishu.cn/',
    ...siteIcon('www.feishu.cn'),
    requirements: 'Needs the official Feishu CLI on this computer: npx @larksuite/cli@latest install',
    zhRequirements:
      '需要先在电脑上安装飞书官方命令行工具：npx @larksuite/cli@latest install；装好后用飞书扫码登录。',
    skillName: 'feishu-lark-cli',
  },
  {
    id: 'dingtalk',
    connectorPresetId: null,
    category: 'Productivity',
    name: '钉钉',
    description:
      'Operate DingTalk AI tables, calendar, todos, contacts, messages, and approvals via the official dws CLI.',
    zhDescription:
      '用钉钉官方开源 dws CLI 操作 AI 表格、日历、待办、通讯录、消息和审批（支持 OAuth 扫码登录）。',
    docsUrl: 'https://open.dingtalk.com/',
    ...siteIcon('www.dingtalk.com'),
    requirements: 'Needs the official DingTalk CLI on this computer: npm i -g dingtalk-workspace-cli',
    zhRequirements:
      '需要先在电脑上安装钉钉官方命令行工具：npm i -g dingtalk-workspace-cli；装好后用钉钉扫码登录。',
    skillName: 'dingtalk-dws-cli',
  },
  {
    id: 'wecom',
    connectorPresetId: null,
    category: 'Productivity',
    name: '企业微信',
    description:
      'Operate WeCom messages, docs, smart sheets, mail, calendar, meetings, todos, WeDrive, and contacts via @wecom/cli.',
    zhDescription:
      '用企业微信官方开源 wecom-cli 操作消息、文档、智能表格、邮件、日程、会议与微盘（支持扫码建机器人授权）。',
    docsUrl: 'https://developer.work.weixin.qq.com/',
    ...siteIcon('work.weixin.qq.com'),
    requirements: 'Needs the official WeCom CLI on this computer: npm i -g @wecom/cli',
    zhRequirements:
      '需要先在电脑上安装企业微信官方命令行工具：npm i -g @wecom/cli；装好后用企业微信扫码创建机器人并授权。',
    skillName: 'wecom-cli',
  },
  {
    id: 'tencent_meeting',
    connectorPresetId: null,
    category: 'Productivity',
    name: '腾讯会议',
    description:
      'Schedule and manage Tencent Meetings, query schedules and participants, and inspect recording/AI summary settings.',
    zhDescription:
      '用腾讯会议官方 MCP / Skill 预约和管理会议、查日程与参会人、配置录制与 AI 纪要（个人版/专业版可用）。',
    docsUrl: 'https://meeting.tencent.com/',
    ...siteIcon('meeting.tencent.com'),
    requirements:
      'Needs a personal or Pro Tencent Meeting account signed in via the official Tencent Meeting MCP page.',
    zhRequirements: '需要腾讯会议个人版或专业版账号，并在腾讯会议官方 MCP 页面登录授权。',
    skillName: 'tencent-meeting',
  },
  {
    id: 'wps_note',
    connectorPresetId: null,
    category: 'Productivity',
    name: 'WPS 笔记',
    description:
      'Read, write, search, organize, and format WPS Notes in the cloud via the official wpsnote-cli with OAuth sign-in.',
    zhDescription:
      '用 WPS 笔记官方云端 wpsnote-cli 读写、搜索、导入和排版云端笔记（支持浏览器 OAuth 扫码登录，免桌面端）。',
    docsUrl: 'https://note.wps.cn/',
    ...siteIcon('note.wps.cn'),
    requirements: 'Needs the official WPS Note CLI on this computer: npm i -g wpsnote-cli',
    zhRequirements:
      '需要先在电脑上安装 WPS 笔记官方命令行工具：npm i -g wpsnote-cli；装好后在浏览器里扫码登录。',
    skillName: 'wps-note',
  },
  {
    id: 'yuque',
    connectorPresetId: null,
    category: 'Productivity',
    name: '语雀',
    description:
      'Search, read, create, and update documents in your Yuque knowledge base via the official Yuque MCP server.',
    zhDescription: '用语雀官方开源 yuque-mcp-server 检索、阅读、新建和更新语雀知识库文档。',
    docsUrl: 'https://www.yuque.com/',
    ...siteIcon('www.yuque.com'),
    requirements:
      "Needs Node.js for the official Yuque MCP server (yuque-mcp-server, see its setup guide), and a personal or team token from Yuque's token settings.",
    zhRequirements:
      '需要 Node.js 来运行语雀官方 MCP 服务（yuque-mcp-server，启动命令以它的说明为准），以及在语雀「账户设置 · Token」页面创建的个人或团队 Token。',
    skillName: 'yuque-knowledge',
  },
  {
    id: 'baidu_netdisk',
    connectorPresetId: null,
    category: 'Productivity',
    name: '百度网盘',
    description:
      'Upload, download, search, transfer, share, and read files in Baidu Netdisk via the official bdpan CLI and OAuth.',
    zhDescription:
      '用百度网盘官方 bdpan CLI 上传、下载、转存、分享、搜索并读取网盘文件正文（官方 OAuth 扫码/浏览器授权）。',
    docsUrl: 'https://pan.baidu.com/',
    ...siteIcon('pan.baidu.com'),
    requirements:
      "Needs the official Baidu Netdisk skill with its bdpan CLI, 3.9.0 or later. You'll find the install command in Baidu Netdisk's official code repository.",
    zhRequirements:
      '需要百度网盘官方技能和 bdpan 命令行工具（3.9.0 或更高版本），添加命令以百度网盘官方代码仓库为准；装好后扫码或在浏览器里授权。',
    skillName: 'baidu-netdisk',
  },
  {
    id: 'quark_drive',
    connectorPresetId: null,
    category: 'Productivity',
    name: '夸克网盘',
    description:
      'Upload, download, search, share, batch-rename, and summarize files in Quark Drive via the official CLI with OAuth.',
    zhDescription:
      '用夸克网盘官方 CLI 存储、下载、转存、分享、批量重命名和 AI 问答网盘文件（支持个人 OAuth / 扫码授权）。',
    docsUrl: 'https://pan.quark.cn/',
    ...siteIcon('pan.quark.cn'),
    requirements:
      "Needs the official Quark Drive CLI or skill. You'll find the install command in Quark's official code repository.",
    zhRequirements:
      '需要夸克网盘官方命令行工具或技能，添加命令以夸克官方代码仓库为准；装好后用夸克 App 扫码授权。',
    skillName: 'quark-drive',
  },
  {
    id: 'netease_music',
    connectorPresetId: null,
    category: 'Entertainment',
    name: '网易云音乐',
    description:
      'Search songs and playlists, control playback, manage playlists, and analyze taste via the official @music163/ncm-cli.',
    zhDescription:
      '用网易云音乐官方 ncm-cli 搜歌、播控、管理歌单、获取每日推荐与红心歌单画像（支持 App 扫码登录）。',
    docsUrl: 'https://music.163.com/',
    ...siteIcon('music.163.com'),
    requirements: 'Needs the official NetEase Cloud Music CLI: npm i -g @music163/ncm-cli',
    zhRequirements:
      '需要先在电脑上安装网易云音乐官方命令行工具：npm i -g @music163/ncm-cli；装好后用网易云音乐 App 扫码登录。',
    skillName: 'netease-cloud-music',
  },
  {
    id: 'weread',
    connectorPresetId: null,
    category: 'Education & Research',
    name: '微信读书',
    description:
      'Query your WeRead bookshelf, reading stats, highlights, notes, and book search via the official WeRead Skill.',
    zhDescription:
      '用微信读书官方 Skill 查书架、阅读时长统计、个人划线笔记与搜书（只读，支持官方微信扫码/App 设置取凭证）。',
    docsUrl: 'https://weread.qq.com/',
    ...siteIcon('weread.qq.com'),
    requirements:
      "Needs the official WeRead Skill credentials. You'll find them on WeRead's skill page, or in the WeRead app under Me > Settings > WeRead Skill.",
    zhRequirements:
      '需要微信读书官方 Skill 凭证：在微信读书的 Skill 页面扫码获取，或在微信读书 App 的「我 · 设置 · 微信读书 Skill」里获取。',
    skillName: 'weread-official',
  },
  {
    id: 'alipay_aipay',
    connectorPresetId: null,
    category: 'Finance',
    name: '支付宝 AI 付',
    description:
      'Integrate Alipay Vibe Pay, Machine Pay (HTTP 402), Token Pay subscriptions, and Agent Wallet authorization via official Alipay skills.',
    zhDescription:
      '用支付宝官方 AI 付 Skills 接入网页/App 收款、HTTP 402 按量付费、连续订阅与个人 AI 钱包授权付款。',
    docsUrl: 'https://opendocs.alipay.com/',
    ...siteIcon('www.alipay.com'),
    requirements:
      'Needs Node.js to install the official Alipay AI Pay skills: npx -y @alipay/alipay-aipay@latest install',
    zhRequirements:
      '需要 Node.js 来安装支付宝官方 AI 付技能：npx -y @alipay/alipay-aipay@latest install；收款功能还需要支付宝商家账号。',
    skillName: 'alipay-aipay',
  },
]
