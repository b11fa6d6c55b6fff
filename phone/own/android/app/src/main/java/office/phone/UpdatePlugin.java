package office.phone;

import android.content.Context;
import android.content.Intent;
import android.content.pm.PackageInfo;
import android.content.pm.PackageManager;
import android.content.pm.Signature;
import android.os.Build;
import com.getcapacitor.JSObject;
import com.getcapacitor.Plugin;
import com.getcapacitor.PluginCall;
import com.getcapacitor.PluginMethod;
import com.getcapacitor.annotation.CapacitorPlugin;
import java.io.File;
import java.io.FileOutputStream;
import java.io.IOException;
import java.io.InputStream;
import java.io.OutputStream;
import java.net.HttpURLConnection;
import java.net.URL;
import java.util.Arrays;
import java.util.Collections;
import java.util.HashSet;
import java.util.Set;

/** Fetches a newer package of this app, makes sure that it is one, and hands it to the phone's installer. */
@CapacitorPlugin(name = "Update")
public class UpdatePlugin extends Plugin {

    private static final int SILENCE = 60_000;

    /** The call whose package the user still wants. A download for any other call ends. */
    private volatile PluginCall wanted;
    /** An app can't open a window while the user is in another one: the installer waits here until he comes back. */
    private Intent waiting;

    @PluginMethod
    public void install(PluginCall call) {
        wanted = call;
        File folder = getContext().getCacheDir();
        for (File old : folder.listFiles((where, name) -> name.startsWith("update-"))) old.delete();
        new Thread(() -> {
            // each download has a file of its own: nothing writes into one that has been checked
            File file = new File(folder, "update-" + call.getCallbackId() + ".apk");
            try {
                download(call, file);
                if (!isPackageOfThisApp(file)) throw new Refusal("FOREIGN", "not a package of this app");
                goOn(call);
                Intent installer = Files.view(getContext(), file);
                getActivity().runOnUiThread(() -> show(installer));
                call.resolve();
            } catch (Refusal refusal) {
                file.delete();
                call.reject(refusal.getMessage(), refusal.code);
            } catch (IOException | PackageManager.NameNotFoundException | RuntimeException error) {
                file.delete();
                call.reject(error.getMessage(), "FAILED");
            }
        }).start();
    }

    @PluginMethod
    public void stop(PluginCall call) {
        wanted = null;
        call.resolve();
    }

    private void goOn(PluginCall call) throws Refusal {
        if (wanted != call) throw new Refusal("STOPPED", "not wanted any more");
    }

    private void download(PluginCall call, File file) throws IOException, Refusal {
        HttpURLConnection connection = (HttpURLConnection) new URL(call.getString("address")).openConnection();
        connection.setConnectTimeout(SILENCE);
        connection.setReadTimeout(SILENCE);
        try {
            if (connection.getResponseCode() != HttpURLConnection.HTTP_OK) throw new IOException(connection.getResponseMessage());
            try (InputStream from = connection.getInputStream(); OutputStream to = new FileOutputStream(file)) {
                receive(call, from, to, connection.getContentLength());
            }
        } finally {
            connection.disconnect();
        }
    }

    private void receive(PluginCall call, InputStream from, OutputStream to, long size) throws IOException, Refusal {
        byte[] piece = new byte[64 * 1024];
        long arrived = 0;
        long told = 0;
        for (int length = from.read(piece); length >= 0; length = from.read(piece)) {
            goOn(call);
            to.write(piece, 0, length);
            arrived += length;
            long percent = size > 0 ? (arrived * 100) / size : 0;
            if (percent > told) notifyListeners("progress", new JSObject().put("percent", percent));
            told = percent;
        }
    }

    /** Reading a package's certificates also proves that its content is what was signed. */
    private boolean isPackageOfThisApp(File file) throws PackageManager.NameNotFoundException {
        Context context = getContext();
        PackageManager packages = context.getPackageManager();
        int flags = PackageManager.GET_SIGNATURES;
        if (Build.VERSION.SDK_INT >= Build.VERSION_CODES.P) flags |= PackageManager.GET_SIGNING_CERTIFICATES;
        PackageInfo own = packages.getPackageInfo(context.getPackageName(), flags);
        PackageInfo other = packages.getPackageArchiveInfo(file.getPath(), flags);
        return (
            other != null && own.packageName.equals(other.packageName) && !signers(own).isEmpty() && signers(own).equals(signers(other))
        );
    }

    private static Set<Signature> signers(PackageInfo about) {
        // for a package that is not installed, Android 9 fills in only the old field `signatures`
        boolean isToldAnew = Build.VERSION.SDK_INT >= Build.VERSION_CODES.P && about.signingInfo != null;
        Signature[] signatures = isToldAnew ? about.signingInfo.getApkContentsSigners() : about.signatures;
        return signatures == null ? Collections.emptySet() : new HashSet<>(Arrays.asList(signatures));
    }

    private void show(Intent installer) {
        if (getBridge().getApp().isActive()) getActivity().startActivity(installer);
        else waiting = installer;
    }

    @Override
    protected void handleOnResume() {
        if (waiting != null) getActivity().startActivity(waiting);
        waiting = null;
    }

    private static class Refusal extends Exception {

        final String code;

        Refusal(String code, String message) {
            super(message);
            this.code = code;
        }
    }
}
