/** What the app says of itself. Raise `versionCode` with each version, or Android phones offer no update. */
export default {
  name: 'Vesko助理',
  appid: '__UNI__3F0C9B4',
  versionName: '1.9.9',
  versionCode: 199,
  description: '一款辅助个人（企业）的小工具。',
} as const
