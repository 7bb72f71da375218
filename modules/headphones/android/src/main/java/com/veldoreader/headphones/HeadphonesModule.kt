package com.veldoreader.headphones

import android.content.BroadcastReceiver
import android.content.Context
import android.content.Intent
import android.content.IntentFilter
import android.media.AudioManager
import expo.modules.kotlin.modules.Module
import expo.modules.kotlin.modules.ModuleDefinition

/** Tells the app when its headphones are gone: what it plays would go on through the loudspeaker. */
class HeadphonesModule : Module() {
  private var context: Context? = null

  private val receiver = object : BroadcastReceiver() {
    override fun onReceive(context: Context, intent: Intent) {
      sendEvent("gone")
    }
  }

  override fun definition() = ModuleDefinition {
    Name("Headphones")

    Events("gone")

    OnStartObserving {
      listen()
    }

    OnStopObserving {
      stopListening()
    }

    OnDestroy {
      stopListening()
    }
  }

  @Synchronized
  private fun listen() {
    if (context != null) return
    context = appContext.reactContext?.applicationContext?.also {
      it.registerReceiver(receiver, IntentFilter(AudioManager.ACTION_AUDIO_BECOMING_NOISY))
    }
  }

  @Synchronized
  private fun stopListening() {
    context?.unregisterReceiver(receiver)
    context = null
  }
}
