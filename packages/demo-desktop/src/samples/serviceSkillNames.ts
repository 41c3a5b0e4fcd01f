/** Services that this desktop can install, with the skill that each one adds. */
export const skillNameByServiceId: Readonly<Record<string, string>> = {
  douyin: 'douyin-open-cli',
  luckin: 'luckin-coffee-order',
  meituan_paotui: 'meituan-paotui',
  flyai: 'flyai-travel',
  lark: 'feishu-lark-cli',
  dingtalk: 'dingtalk-dws-cli',
  wecom: 'wecom-cli',
  tencent_meeting: 'tencent-meeting',
  wps_note: 'wps-note',
  yuque: 'yuque-knowledge',
  baidu_netdisk: 'baidu-netdisk',
  quark_drive: 'quark-drive',
  netease_music: 'netease-cloud-music',
  weread: 'weread-official',
  alipay_aipay: 'alipay-aipay',
}
