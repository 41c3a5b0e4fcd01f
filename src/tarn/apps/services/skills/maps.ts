// Skills for maps and ride hailing.
import {
  connectorTroubleshootingSection,
  PRESENTING_RESULTS_SECTION,
  type SkillDescriptionAndBody,
} from './skillText'

/**
 * These services have a connector preset, so each body ends with the results section and then the
 * troubleshooting section, which inserts the given Chinese name twice. The server named in a
 * description and body is the key plus `_connector`, as in `didi_connector`; change them together.
 * Don't copy link formats between the maps: Amap writes longitude before latitude, Baidu and
 * Tencent latitude before longitude, and driving is `car`, `driving` and `drive` in turn. The map
 * skills only query, but `didi` orders real cars. That's why it wants consent after the price is
 * known, and a check for a running order before any retry.
 */
export const MAP_SERVICE_SKILLS: Readonly<Record<string, SkillDescriptionAndBody>> = {
  amap: {
    description:
      '用高德地图搜索地点、规划路线、查天气、转换地址与坐标。Use when the user asks about places, routes, travel times, local weather or coordinates in China, and the amap_connector MCP server is available.',
    body: `# 高德地图

通过 Tarn 已经连接好的 MCP 服务器 \`amap_connector\` 查询高德地图。全部是只读查询，不会改动用户的高德账号。

## 常用流程

1. 找地点：先确定城市，再按关键词搜索；用户说「附近」时，先问清或查出他所在的位置，再按距离搜索周边。
2. 规划路线：先把起点和终点都转换成坐标，再按用户的出行方式（驾车、公交、步行、骑行）规划。没有说明方式时，同城短途给出公交和驾车两种，方便比较。
3. 查天气：按城市或区县查询，说明是实况还是预报。
4. 地址与坐标互转：高德坐标的顺序是「经度,纬度」，与别家地图的坐标不能混用。

同名地点很常见。结果不止一个时，列出区县和街道请用户确认，不要自己挑一个。

## 导航链接

给出路线时附上可以直接打开的链接，名称要先做 URL 编码：

\`https://uri.amap.com/navigation?to=经度,纬度,名称&mode=car\`

\`mode\` 可以是 \`car\`（驾车）、\`bus\`（公交）、\`walk\`（步行）或 \`ride\`（骑行）。需要固定起点时，再加上 \`from=经度,纬度,名称\`。

## 注意

- 路况、营业时间和票价会变，说明这是查询时的结果。
- 用户的住址和行程是隐私：只在这次查询里使用，不写进文件，也不发给别的服务。

${PRESENTING_RESULTS_SECTION}

${connectorTroubleshootingSection('高德地图')}`,
  },

  baidu_maps: {
    description:
      '用百度地图搜索地点、规划路线、转换地址与坐标。Use when the user asks about places, routes or coordinates in China or names Baidu Maps, and the baidu_maps_connector MCP server is available.',
    body: `# 百度地图

通过 Tarn 已经连接好的 MCP 服务器 \`baidu_maps_connector\` 查询百度地图。全部是只读查询。

## 常用流程

1. 找地点：带上城市名搜索。结果不止一个时，列出地址请用户确认。
2. 规划路线：先查出起点和终点的坐标，再按驾车、公交、步行或骑行规划，给出距离、用时和主要换乘。
3. 地址与坐标互转：百度坐标的顺序是「纬度,经度」，而且使用自己的坐标系。别家地图的坐标要先转换，否则会偏出几百米。

## 导航链接

给出路线时附上可以直接打开的链接，名称和城市要先做 URL 编码：

\`https://api.map.baidu.com/direction?origin=latlng:纬度,经度|name:起点&destination=latlng:纬度,经度|name:终点&mode=driving&region=城市&output=html&src=tarn\`

\`mode\` 可以是 \`driving\`（驾车）、\`transit\`（公交）、\`walking\`（步行）或 \`riding\`（骑行）。

## 注意

- 用时按当前路况估算，出发前请用户再看一眼。
- 用户的位置和行程只用于这次查询，不保存，不转发。

${PRESENTING_RESULTS_SECTION}

${connectorTroubleshootingSection('百度地图')}`,
  },

  tencent_maps: {
    description:
      '用腾讯地图搜索地点、规划路线、查天气、转换地址与坐标。Use when the user asks about places, routes, weather or coordinates in China or names Tencent Maps, and the tencent_maps_connector MCP server is available.',
    body: `# 腾讯地图

通过 Tarn 已经连接好的 MCP 服务器 \`tencent_maps_connector\` 查询腾讯地图。全部是只读查询。

## 常用流程

1. 找地点：先确定城市或中心点，再按关键词搜索。要「附近的」结果时，说明搜索半径。
2. 规划路线：把起点和终点转换成坐标，再按驾车、公交、步行或骑行规划。有多个途经点时，先和用户确认顺序。
3. 查天气：按城市或区县查询实况和预报。
4. 地址与坐标互转：腾讯坐标的顺序是「纬度,经度」。

## 导航链接

给出路线时附上可以直接打开的链接，名称要先做 URL 编码：

\`https://apis.map.qq.com/uri/v1/routeplan?type=drive&from=起点&fromcoord=纬度,经度&to=终点&tocoord=纬度,经度&referer=tarn\`

\`type\` 可以是 \`drive\`（驾车）、\`bus\`（公交）、\`walk\`（步行）或 \`bike\`（骑行）。

## 注意

- 同名地点很多，区县对不上时先确认再规划。
- 用户的位置和行程只用于这次查询，不保存，不转发。

${PRESENTING_RESULTS_SECTION}

${connectorTroubleshootingSection('腾讯地图')}`,
  },

  didi: {
    description:
      '用滴滴出行预估车费、叫车、查看订单和司机位置。Use when the user wants a fare estimate, a ride or the status of a DiDi order, and the didi_connector MCP server is available.',
    body: `# 滴滴出行

通过 Tarn 已经连接好的 MCP 服务器 \`didi_connector\` 使用滴滴出行。**这里叫到的是真车，产生的是真实费用。**

## 常用流程

1. 确认上车点和目的地：先搜索地点，拿到准确的位置。机场、车站和商场有多个出入口，要问清是哪一个。
2. 预估：列出可选车型、预估价格和接驾时间，请用户选择。
3. 叫车：得到明确同意后再下单，并且只下一单。
4. 跟进：用订单号查询司机、车牌、位置和预计到达时间。用户要求取消时，先说明可能产生的取消费。

## 下单前必须确认

把下面几项写在一条消息里，等用户明确回答「可以」之后再叫车：

- 上车点和目的地的完整名称
- 车型和预估价格
- 现在出发，还是预约的时间

用户之前说过「帮我叫辆车」不算同意，因为那时还没有价格。

## 注意

- 请求超时后，先查询是否已经有进行中的订单，再决定要不要重试，避免叫来两辆车。
- 司机电话和车牌只告诉用户本人，不写进文件。
- 涉及安全的事（事故、纠纷、人身危险），请用户直接在滴滴 App 里使用安全功能或报警。

${PRESENTING_RESULTS_SECTION}

${connectorTroubleshootingSection('滴滴出行')}`,
  },
}
