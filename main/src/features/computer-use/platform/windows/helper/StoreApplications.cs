using System;
using System.Collections.Generic;
using System.IO;
using System.Linq;
using System.Runtime.Versioning;
using System.Threading.Tasks;
using System.Xml.Linq;
using Windows.ApplicationModel;
using Windows.Management.Deployment;

namespace Torvan.ComputerUse
{
    /// <summary>Applications of the Store, which have no shortcuts.</summary>
    static class StoreApplications
    {
        const int ToAnswer = 3_000;
        static readonly List<InstalledApplication> None = new List<InstalledApplication>();
        static volatile List<InstalledApplication> latest = None;
        static Task search = Task.CompletedTask;

        /// <summary>Windows asks a service of its own, which may be slow or switched off. Then those that were
        /// found the time before are returned, and the search goes on.</summary>
        public static List<InstalledApplication> Find()
        {
            if (search.IsCompleted) search = Task.Run(Search);
            search.Wait(ToAnswer);
            return latest;
        }

        static void Search()
        {
            try
            {
                if (OperatingSystem.IsWindowsVersionAtLeast(10, 0, 19041)) latest = FindNow();
            }
            catch (Exception)
            {
                latest = None;
            }
        }

        [SupportedOSPlatform("windows10.0.19041")]
        static List<InstalledApplication> FindNow()
        {
            const string thisUser = "";
            return new PackageManager().FindPackagesForUser(thisUser).SelectMany(FindIn).ToList();
        }

        [SupportedOSPlatform("windows10.0.19041")]
        static List<InstalledApplication> FindIn(Package package)
        {
            var found = new List<InstalledApplication>();
            try
            {
                foreach (var entry in package.GetAppListEntries())
                {
                    var path = ProgramOf(package.InstalledPath, entry.AppUserModelId.Split('!').Last());
                    if (path == null) continue;
                    found.Add(new InstalledApplication
                    {
                        Id = Path.GetFileName(path).ToLowerInvariant(), Name = entry.DisplayInfo.DisplayName,
                        OtherName = Applications.NameOf(path), Path = path,
                        Start = @"shell:AppsFolder\" + entry.AppUserModelId,
                    });
                }
            }
            catch (Exception)
            {
                // The package is being updated, or was removed by halves.
            }
            return found;
        }

        /// <summary>Null if the application has no program, like a website.</summary>
        static string ProgramOf(string folder, string application)
        {
            var manifest = XDocument.Load(Path.Combine(folder, "AppxManifest.xml"));
            var program = manifest.Descendants().Where(element => element.Name.LocalName == "Application")
                .First(element => (string)element.Attribute("Id") == application).Attribute("Executable");
            return program == null ? null : Path.Combine(folder, program.Value);
        }
    }
}
