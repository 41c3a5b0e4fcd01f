// Sample reply with two sequence diagrams of the same sign-in, in English and in Chinese.
import { diagramCodeBlock } from './diagramCodeBlock.ts'

/**
 * A plus after an arrow starts the activation of the receiver, and a minus ends that of the
 * sender. They are counted in the order of the lines, across both branches of alt: three start
 * before it, the database ends its own at once, and the office and the app end theirs in the else
 * branch. Ending them in the first branch too would end activations that are no longer open.
 */
export const sampleSequenceDiagrams = [
  'How you sign in to the harbour office, from the first tap to the last:',
  diagramCodeBlock(`
sequenceDiagram
  autonumber
  actor K as Keeper
  participant A as App
  participant S as Harbour office
  participant D@{ "type": "database", "alias": "Log book" }
  K->>+A: Open the sign-in
  A->>+S: Name and password
  S->>+D: Look up the keeper
  D-->>-S: Keeper, lamp and shift
  Note over A,S: All of this is encrypted
  alt Password is right
    loop Until the code matches, at most 3 times
      S-->>A: Ask for a code
      A->>K: Show the field
      K->>A: 4 digits
      A->>S: Check the code
    end
    S->>S: Make a token
    S-->>A: Token for one night
    A-->>K: Welcome back
  else Password is wrong
    S--x-A: Refused
    A-->>-K: Try again
    Note right of K: Locked after<br/>five attempts
  end
`),
  '登录灯塔系统的过程：',
  diagramCodeBlock(`
sequenceDiagram
  actor 守护员
  participant 客户端
  participant 认证服务
  participant 数据库
  守护员->>+客户端: 输入账号和密码
  客户端->>+认证服务: 发送登录请求
  认证服务->>+数据库: 查询守护员信息
  数据库-->>-认证服务: 返回记录
  Note over 客户端,认证服务: 全程加密传输
  alt 密码正确
    loop 最多三次
      认证服务-->>客户端: 要求输入验证码
      客户端->>认证服务: 提交验证码
    end
    认证服务-->>客户端: 返回当晚有效的令牌
    客户端-->>守护员: 登录成功
  else 密码错误
    认证服务--x-客户端: 拒绝访问
    客户端-->>-守护员: 提示重试
  end
`),
].join('\n\n')
