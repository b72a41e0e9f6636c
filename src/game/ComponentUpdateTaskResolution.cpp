// SPDX-License-Identifier: GPL-3.0-or-later
// The dependency resolution of `ComponentUpdateTask`: adds missing components, and changes the versions of those that
// are only dependencies. It does no backtracking, and leaves all other conflicts to the player.
#include "core/Version.h"
#include "game/ComponentUpdateTask.h"
#include "game/PackProfile.h"

namespace {

/// The combined requirements of all components for one package.
struct ComposedRequirement
{
    // Stays empty while no component asks for an exact version; decide() then accepts whatever
    // version is installed.
    QString equals;
    // The highest suggested version so far. It is used only when the component is missing and
    // `equals` is empty.
    QString suggests;
    // The row of the first component that names this uid. addDependency() inserts there, so that
    // the dependency comes before the component that needs it.
    int firstDependeeRow = 0;
};

using Requirements = QMap<QString, ComposedRequirement>; // by uid

/// Adds a requirement. Returns false when both need different exact versions.
bool mergeRequirement(ComposedRequirement& held, const Meta::Require& added)
{
    // Exact versions are compared as text, so "1.0" and "1.0.0" conflict.
    if (!held.equals.isEmpty() && !added.equals.isEmpty() && held.equals != added.equals) {
        qCCritical(instanceResolveC) << "Conflicting requirements:" << added.uid << "versions:" << added.equals << ";"
                                     << held.equals;
        return false;
    }
    // From here on, the two exact versions are equal or at least one is empty, so filling an empty
    // one loses nothing.
    if (held.equals.isEmpty())
        held.equals = added.equals;
    // Keeps the higher suggestion, and an empty one does not replace it. Comparing as Version
    // matters: "3.10" replaces a held "3.9", although it sorts lower as text.
    if (held.suggests.isEmpty() || (!added.suggests.isEmpty() && !(Version(added.suggests) < Version(held.suggests))))
        held.suggests = added.suggests;
    return true;
}

/// Collects the requirements of all components. Returns false when they conflict.
bool gatherRequirements(const QList<ComponentPtr>& components, Requirements& all)
{
    bool areCompatible = true;
    // Goes on after a conflict, so that the log shows the other ones too.
    for (int row = 0; row < components.size(); ++row) {
        for (const Meta::Require& requirement : components[row]->data().cachedRequires) {
            if (requirement.uid.isEmpty()) // no component has an empty uid
                continue;
            // Rows are walked upwards and merging leaves the row alone, so the lowest row wins: if
            // rows 1 and 3 need the same uid, firstDependeeRow is 1.
            if (const auto held = all.find(requirement.uid); held != all.end())
                areCompatible &= mergeRequirement(*held, requirement);
            else
                all.insert(requirement.uid, {requirement.equals, requirement.suggests, row});
        }
    }
    return areCompatible;
}

/// Removes dependencies that nothing needs any more. Returns whether there were any, as their own requirements go too.
bool removeObsolete(PackProfile& profile, const Requirements& needed)
{
    // Collects the uids first, so that nothing is removed while the components are being walked.
    QStringList obsolete;
    for (const ComponentPtr& component : profile.components()) {
        const Component::Data& data = component->data();
        // A component without `dependencyOnly` stays even if nothing requires it.
        if (data.dependencyOnly && data.cachedVolatile && component->isRemovable() &&
            !needed.contains(component->getID())) {
            obsolete.append(component->getID());
        }
    }
    if (obsolete.isEmpty())
        return false;

    qCDebug(instanceResolveC) << "Removing obsolete components...";
    // Stays false when remove() reports failure for all of them. Otherwise resolveDependencies()
    // would find the same components again and repeat its loop forever.
    bool isAnyGone = false;
    for (const QString& uid : std::as_const(obsolete)) {
        qCDebug(instanceResolveC) << "Removing" << uid;
        isAnyGone |= profile.remove(uid);
    }
    return isAnyGone;
}

// A single Conflict fails the whole resolution. Add and ChangeVersion become the lists of work,
// and Met needs no action.
enum class Decision { Met, Add, ChangeVersion, Conflict };

// Changes nothing itself, so that resolveDependencies() knows all decisions before it acts on one.
Decision decide(const PackProfile& profile, const QString& uid, const ComposedRequirement& requirement)
{
    const QString& equals = requirement.equals;
    // Logs the verdict and passes the decision through, as in "Req: org.lwjgl3 == 3.2.1 Is met."
    const auto decided = [&](Decision decision, const QString& verdict) {
        const QString version = equals.isEmpty() ? QString() : " == " + equals;
        qCDebug(instanceResolveC).noquote() << "Req: " + uid + version << verdict;
        return decision;
    };

    const ComponentPtr component = profile.getComponent(uid);
    if (!component)
        return decided(Decision::Add,
                       QString("Is missing and should be added at %1").arg(requirement.firstDependeeRow));
    // A mere suggestion is met by any installed version. finalizeComponents() adds a warning if
    // the two differ.
    if (equals.isEmpty() || component->getVersion() == equals)
        return decided(Decision::Met, "Is met.");
    // If `equals` is already chosen, its version file contains another version, so choosing it again does not help.
    if (component->isCustom() || !component->data().dependencyOnly || component->data().version == equals)
        return decided(Decision::Conflict, "already has different version that cannot be changed.");
    // What remains is a dependency that is not custom and has another version chosen. With 3.1.2
    // chosen and `equals` 3.2.1, it changes to 3.2.1.
    return decided(Decision::ChangeVersion, "already has different version that can be changed.");
}

/// The version to install for a requirement that names none.
QString fallbackVersion(const PackProfile& profile, const QString& uid)
{
    // Reached only when both `equals` and `suggests` are empty.
    if (uid == "org.lwjgl")
        return "2.9.1";
    if (uid == "org.lwjgl3")
        return "3.1.2";
    // These follow the game's version: with net.minecraft at 1.20.1, they get 1.20.1 too.
    if (uid == "net.fabricmc.intermediary" || uid == "org.quiltmc.hashed")
        return profile.getComponentVersion("net.minecraft");
    // For other uids, the component is added with an empty version.
    return {};
}

// Picks the version in the order `equals`, `suggests`, fallback.
void addDependency(PackProfile& profile, const QString& uid, const ComposedRequirement& requirement)
{
    const int row = requirement.firstDependeeRow;
    Component::Data data;
    // Allows later passes to change the version, which decide() refuses for other components.
    data.dependencyOnly = true;
    if (!requirement.equals.isEmpty()) {
        qCDebug(instanceResolveC) << "Adding" << uid << "version" << requirement.equals << "at position" << row;
        data.version = requirement.equals;
    } else {
        qCDebug(instanceResolveC) << "Adding" << uid << "at position" << row;
        data.version = requirement.suggests.isEmpty() ? fallbackVersion(profile, uid) : requirement.suggests;
    }
    // The row dates from before the additions of this pass, but these only push components down.
    // With additions at rows 1 and 3, the first moves the component that was in row 3 to row 4, so
    // inserting the second at 3 still puts it before that component.
    profile.insertComponent(row, makeShared<Component>(&profile, uid, data));
}

// Adds the problems to the component that has the requirement, not to the dependency. A null
// dependency means that the profile does not have it.
void addRequirementProblems(Component& component, const Meta::Require& requirement, const Component* dependency)
{
    const auto& [uid, equals, suggests] = requirement;
    if (!dependency) {
        component.addComponentProblem(ProblemSeverity::Error,
                                      QObject::tr("%1 is missing requirement %2 %3")
                                          .arg(component.getName(), uid, equals.isEmpty() ? suggests : equals));
        return;
    }

    const QString name = dependency->getName();
    const QString version = dependency->getVersion();
    // finalizeComponents() walks the rows in order, so a dependency in an earlier row already has
    // its own problems here, and they spread along a chain of dependencies.
    if (!dependency->getProblems().isEmpty()) {
        component.addComponentProblem(dependency->getProblemSeverity(),
                                      QObject::tr("%1, a dependency of this component, has reported issues").arg(name));
    }
    // A wrong exact version hides the check of the suggestion, but a right one does not: version
    // 3.2.1 with `equals` 3.2.1 and `suggests` 3.3.3 still gets the warning.
    if (!equals.isEmpty() && equals != version) {
        component.addComponentProblem(
            ProblemSeverity::Error,
            QObject::tr("%1, a dependency of this component, is not the required version %2").arg(name, equals));
    } else if (!suggests.isEmpty() && suggests != version) {
        component.addComponentProblem(
            ProblemSeverity::Warning,
            QObject::tr("%1, a dependency of this component, is not the suggested version %2").arg(name, suggests));
    }
}

} // namespace

// Returns true only after adding or changing components, with the task still unfinished, as the
// new versions bring requirements of their own. Returns false once it has reported success or
// failure.
bool ComponentUpdateTask::resolveDependencies()
{
    qCDebug(instanceResolveC) << "Resolving dependencies";
    PackProfile& profile = *m_profile;
    Requirements requirements;
    // Each removal can make further components obsolete. If A needed B and B needs C, then after A
    // is gone the first pass removes B, the second removes C, and the third finds nothing.
    do {
        requirements.clear();
        if (!gatherRequirements(profile.components(), requirements))
            return failToResolve(tr("Conflicting requirements detected during dependency checking!"));
    } while (removeObsolete(profile, requirements));

    // Decides everything before the first addition or change, so that a conflict does not leave
    // these half done.
    QMap<Decision, QStringList> decisions;
    for (auto it = requirements.cbegin(); it != requirements.cend(); ++it)
        decisions[decide(profile, it.key(), *it)].append(it.key());
    const QStringList toAdd = decisions[Decision::Add];
    const QStringList toChange = decisions[Decision::ChangeVersion];

    if (!decisions[Decision::Conflict].isEmpty())
        return failToResolve(tr("Instance has conflicting dependencies."));
    // The problems are added before the signal, so that its receivers already see them.
    if (toAdd.isEmpty() && toChange.isEmpty()) {
        finalizeComponents();
        emitSucceeded();
        return false;
    }
    // In these modes, nothing is added or changed, and open requirements fail the task instead.
    if (m_mode == Mode::CheckOnly || m_netMode == Net::Mode::Offline)
        return failToResolve(tr("Instance has unresolved dependencies while loading/checking for launch."));
    // Has to run before the changes below, as it records the state that they start from.
    if (detectRepeatedState())
        return failToResolve(tr("Instance has conflicting dependencies."));

    for (const QString& uid : toAdd)
        addDependency(profile, uid, requirements[uid]);
    // getComponent() finds each of these, as decide() has just seen them and additions remove
    // nothing.
    for (const QString& uid : toChange) {
        const QString version = requirements[uid].equals;
        qCDebug(instanceResolveC) << "Setting version of" << uid << "to" << version;
        profile.getComponent(uid)->setVersion(version);
    }
    return true;
}

/// Fails. If components still have pending changes, reports only these, as they cause all conflicts.
bool ComponentUpdateTask::failToResolve(const QString& reason)
{
    // Runs on failure too, so that the components show what is wrong with them.
    finalizeComponents();
    QStringList missing;
    for (const ComponentPtr& component : m_profile->components()) {
        if (component->hasUpdateAction())
            missing.append(describeMissingMetadata(*component));
    }
    if (missing.isEmpty())
        emitFailed(reason);
    else
        failWithout(missing);
    return false;
}

/// Detects an endless loop, in which each change of a version requires another change.
bool ComponentUpdateTask::detectRepeatedState()
{
    // Holds uid and version in turn, in row order. If a version goes from 1 to 2 and back to 1,
    // the third call finds the list of the first and returns true.
    QStringList list;
    for (const ComponentPtr& component : m_profile->components())
        list << component->getID() << component->getVersion();
    // Looks before inserting, as the list would otherwise always be found.
    const bool isRepeated = m_seenStates.contains(list);
    m_seenStates.insert(list);
    return isRepeated;
}

// Runs once the components no longer change, on success as well as on failure, and turns what is
// still unmet into problems that the player can see.
void ComponentUpdateTask::finalizeComponents()
{
    for (const ComponentPtr& component : m_profile->components()) {
        if (component->hasUpdateAction())
            component->addComponentProblem(ProblemSeverity::Error, describeMissingMetadata(*component));
        for (const Meta::Require& requirement : component->data().cachedRequires) {
            if (!requirement.uid.isEmpty())
                addRequirementProblems(*component, requirement, m_profile->getComponent(requirement.uid).get());
        }
        // The warning goes to the component whose list names the other. If both name each other,
        // both get one.
        for (const QString& uid : component->knownConflictingComponents()) {
            const ComponentPtr other = m_profile->getComponent(uid);
            if (!other || other->isCustom())
                continue;
            component->addComponentProblem(
                ProblemSeverity::Warning,
                QObject::tr("%1 and %2 are known to not work together. It is recommended to remove one of them.")
                    .arg(component->getName(), other->getName()));
        }
    }
}
