/** The back key of an Android phone. It does what a browser's does; on the first page it leaves the app. */
import { askPhone, onPhone, system } from './bridge.ts'
import { hasPopup } from './popups.ts'
import { depth } from './stack.ts'

export function followBackKey() {
  if (system !== 'android') return
  onPhone('App', 'backButton', () => {
    if (depth()) history.back()
    // what lies over the first page listens for a step back, though there is none to take
    else if (hasPopup()) dispatchEvent(new PopStateEvent('popstate', { state: history.state }))
    else void askPhone('App', 'minimizeApp')
  })
}
