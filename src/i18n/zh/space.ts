// Space: documents, sheets, boards, designs and pages.
export const zh_space: Readonly<Record<string, string>> = {
  Space: '资料空间',
  Pinned: '已置顶',
  Images: '图片',
  'See all {n} documents': '查看全部 {n} 个文档',
}
