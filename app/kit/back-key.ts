/** The back key of an Android phone does what a browser's does. On the first page it leaves the app. */
import { askPhone, onPhone, system } from './bridge.ts'
import { hasPopup } from './popups.ts'
import { depth } from './stack.ts'

export function followBackKey() {
  if (system !== 'android') return
  onPhone('App', 'backButton', () => {
    if (depth()) history.back()
    // a popup closes at a step back, though on the first page there is none to take
    else if (hasPopup()) dispatchEvent(new PopStateEvent('popstate', { state: history.state }))
    else void askPhone('App', 'minimizeApp')
  })
}
